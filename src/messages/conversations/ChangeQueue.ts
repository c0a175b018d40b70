import { runInAction } from 'mobx';

/** Collects changes to a list and applies them together, so that the list is sorted only once. */
export class ChangeQueue {
  private changes: (() => void)[] = [];
  private isPaused = false;

  add(change: () => void): void {
    this.changes.push(change);
    const isScheduled = this.changes.length > 1;
    if (isScheduled) return;
    queueMicrotask(() => {
      if (!this.isPaused) this.apply();
    });
  }

  /** Keeps all changes in the queue until `resume` is called. */
  pause(): void {
    this.isPaused = true;
  }

  resume(): void {
    this.isPaused = false;
    this.apply();
  }

  private apply(): void {
    const changes = this.changes;
    this.changes = [];
    runInAction(() => {
      for (const change of changes) change();
    });
  }
}

import { makeAutoObservable } from 'mobx';
import { DebouncedCommit } from './DebouncedCommit';

/** A setting that is on or off: it turns at once, and turns back when the server refuses. */
export class DebouncedSwitch {
  isOn = false;
  private readonly commit: DebouncedCommit<boolean>;

  constructor(onCommit: (isOn: boolean) => Promise<boolean>) {
    this.commit = new DebouncedCommit<boolean>(false, { onCommit, onSettled: (isOn) => this.show(isOn) });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  turn(isOn: boolean): void {
    this.isOn = isOn;
    this.commit.set(isOn);
  }

  /** What the server has; a choice of the user that it doesn't know yet goes before it. */
  settle(isOn: boolean): void {
    if (this.commit.isOpen) return;
    this.commit.committedValue = isOn;
    this.commit.pendingValue = isOn;
    this.show(isOn);
  }

  flush(): Promise<void> {
    return this.commit.flush();
  }

  private show(isOn: boolean): void {
    this.isOn = isOn;
  }
}

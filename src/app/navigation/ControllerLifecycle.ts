import type { Disposer, PageController } from './Layer';

/** A controller as long as its page is there, however often the view that reads it comes and goes. */
export class ControllerLifecycle {
  private isShown = false;
  /** There once its work has begun. */
  private disposers?: readonly Disposer[];
  private endSight?: Disposer;

  constructor(readonly controller: PageController) {}

  /** Its view has been drawn, perhaps only to be seen on its way out. Answers with what to call when it is gone. */
  show(isLeaving: boolean): () => void {
    if (this.isShown) throw new Error('A page has one controller: hand it on to the views within');
    this.isShown = true;
    if (!isLeaving) {
      if (!this.disposers) this.begin();
      this.endSight = this.controller.onVisible?.();
    }
    return () => {
      this.isShown = false;
      this.leaveSight();
    };
  }

  end(): void {
    this.leaveSight();
    for (const dispose of this.disposers ?? []) dispose();
    this.controller.close?.();
  }

  /** Once, also where that fails and the view is tried again. */
  private begin(): void {
    this.disposers = [];
    const disposers = this.controller.ready?.();
    if (Array.isArray(disposers)) this.disposers = disposers;
  }

  private leaveSight(): void {
    this.endSight?.();
    this.endSight = undefined;
  }
}

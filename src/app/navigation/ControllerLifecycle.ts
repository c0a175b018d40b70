import type { Disposer, PageController } from './Layer';

/** Keeps a controller alive until its page is closed, even if its view unmounts and mounts again. */
export class ControllerLifecycle {
  private isMounted = false;
  /** Undefined until `ready` has been called. */
  private disposers?: readonly Disposer[];
  private disposeVisible?: Disposer;

  constructor(readonly controller: PageController) {}

  /**
   * Call this after the view has rendered, and call the returned function when the view unmounts. The view of
   * a closing page can still mount for the exit animation, but its controller doesn't start.
   */
  mount(isClosing: boolean): () => void {
    if (this.isMounted) throw new Error('A page has one controller: pass it to the views inside the page');
    this.isMounted = true;
    if (!isClosing) {
      if (!this.disposers) this.start();
      this.disposeVisible = this.controller.onVisible?.();
    }
    return () => {
      this.isMounted = false;
      this.hide();
    };
  }

  end(): void {
    this.hide();
    for (const dispose of this.disposers ?? []) dispose();
    this.controller.close?.();
  }

  private start(): void {
    // Set before `ready` runs: if `ready` throws, the page is
    // rendered again, and the controller must not start twice.
    this.disposers = [];
    const disposers = this.controller.ready?.();
    if (Array.isArray(disposers)) this.disposers = disposers;
  }

  private hide(): void {
    this.disposeVisible?.();
    this.disposeVisible = undefined;
  }
}

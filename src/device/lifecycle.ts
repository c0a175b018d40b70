export type AppState =
  /** Visible and focused. */
  | 'resumed'
  /** Visible, but another window has the focus. */
  | 'inactive'
  /** In the background. */
  | 'hidden'
  /** Frozen by the system. */
  | 'paused'
  /** About to be closed. */
  | 'detached';

export const isAppVisible = (state: AppState) => state === 'resumed' || state === 'inactive';

/** After this time in the background, the people and posts on the screen are probably outdated. */
const LONG_ABSENCE_MS = 30 * 60_000;

/** Reports when the user leaves the app and returns to it. */
export class Lifecycle {
  private current = visibleState();
  private readonly listeners = new Set<(state: AppState) => void>();
  private readonly refreshers = new Set<() => unknown>();

  constructor() {
    const update = () => {
      // A closing page still gets these events. It stays detached until `pageshow`.
      if (this.current !== 'detached') this.enter(visibleState());
    };
    document.addEventListener('visibilitychange', update);
    document.addEventListener('resume', update);
    document.addEventListener('freeze', () => this.enter('paused'));
    window.addEventListener('focus', update);
    window.addEventListener('blur', update);
    // Don't wait for `visibilitychange`: when a page is closed, it comes too late for listeners that save
    // data.
    window.addEventListener('pagehide', () => {
      this.enter('hidden');
      this.enter('detached');
    });
    window.addEventListener('pageshow', () => this.enter(visibleState()));
  }

  get state(): AppState {
    return this.current;
  }

  /** Calls `listener` each time the state changes. Returns a disposer. */
  listen(listener: (state: AppState) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /**
   * Calls `begin` each time the app becomes visible. The function that `begin` returns is called when the app
   * is hidden. Returns a disposer.
   */
  whileVisible(begin: () => (() => unknown) | undefined): () => void {
    let end: (() => unknown) | undefined;
    const update = (state: AppState) => {
      if (isAppVisible(state)) end ??= begin() ?? (() => {});
      else stop();
    };
    const stop = () => {
      end?.();
      end = undefined;
    };
    update(this.state);
    const stopListening = this.listen(update);
    return () => {
      stopListening();
      stop();
    };
  }

  /**
   * Calls `refresh` when the user returns after a long absence, and when `refreshAll` is called. On a
   * computer, the user can also leave by switching to another window while this one stays visible. Returns a
   * disposer.
   */
  refreshWhenOutdated(refresh: () => unknown): () => void {
    let leftAt: number | undefined;
    const stopListening = this.listen((state) => {
      if (isAppVisible(state) && leftAt !== undefined && Date.now() - leftAt > LONG_ABSENCE_MS) {
        refresh();
        leftAt = undefined;
      }
      if (state === 'resumed') leftAt = undefined;
      else leftAt ??= Date.now();
    });
    this.refreshers.add(refresh);
    return () => {
      this.refreshers.delete(refresh);
      stopListening();
    };
  }

  /**
   * Calls all functions that were passed to `refreshWhenOutdated`. Call this if the user may have changed
   * something on another device.
   */
  refreshAll(): void {
    for (const refresh of [...this.refreshers]) refresh();
  }

  private enter(state: AppState): void {
    if (state === this.current) return;
    this.current = state;
    for (const listener of this.listeners) listener(state);
  }
}

function visibleState(): AppState {
  if (document.visibilityState === 'hidden') return 'hidden';
  return document.hasFocus() ? 'resumed' : 'inactive';
}

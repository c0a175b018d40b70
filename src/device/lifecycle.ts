/**
 * resumed: seen and used. inactive: seen beside another window. hidden: behind another one. paused: stopped by the
 * system. detached: about to end.
 */
export type AppState = 'resumed' | 'inactive' | 'hidden' | 'paused' | 'detached';

export class Lifecycle {
  private current = seenState();
  private readonly listeners = new Set<(state: AppState) => void>();

  constructor() {
    const follow = () => this.enter(seenState());
    document.addEventListener('visibilitychange', follow);
    document.addEventListener('resume', follow);
    document.addEventListener('freeze', () => this.enter('paused'));
    window.addEventListener('focus', follow);
    window.addEventListener('blur', follow);
    window.addEventListener('pageshow', follow);
    window.addEventListener('pagehide', () => this.enter('detached'));
  }

  get state(): AppState {
    return this.current;
  }

  /** Returns the way to stop listening. */
  listen(listener: (state: AppState) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  private enter(state: AppState): void {
    if (state === this.current) return;
    this.current = state;
    for (const listener of this.listeners) listener(state);
  }
}

function seenState(): AppState {
  if (document.visibilityState === 'hidden') return 'hidden';
  return document.hasFocus() ? 'resumed' : 'inactive';
}

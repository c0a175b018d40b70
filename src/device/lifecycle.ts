/**
 * resumed: seen and used. inactive: seen beside another window. hidden: behind another one. paused: stopped by the
 * system. detached: about to end.
 */
export type AppState = 'resumed' | 'inactive' | 'hidden' | 'paused' | 'detached';

export const isSeen = (state: AppState) => state === 'resumed' || state === 'inactive';

/** In ms: after so long others are around and have written, also for somebody who hasn't moved. */
const LONG_AWAY = 30 * 60_000;

export class Lifecycle {
  private current = seenState();
  private readonly listeners = new Set<(state: AppState) => void>();
  private readonly looks = new Set<() => unknown>();

  constructor() {
    const follow = () => {
      if (this.current !== 'detached') this.enter(seenState());
    };
    document.addEventListener('visibilitychange', follow);
    document.addEventListener('resume', follow);
    document.addEventListener('freeze', () => this.enter('paused'));
    window.addEventListener('focus', follow);
    window.addEventListener('blur', follow);
    // Browsers tell that a closed page is hidden only after its end; whoever saves when hidden must hear it before.
    window.addEventListener('pagehide', () => {
      this.enter('hidden');
      this.enter('detached');
    });
    window.addEventListener('pageshow', () => this.enter(seenState()));
  }

  get state(): AppState {
    return this.current;
  }

  /** Returns the way to stop listening. */
  listen(listener: (state: AppState) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Runs `begin` while the app can be seen, anew after each time in the background, and then what it answers with, if anything. */
  whileSeen(begin: () => (() => unknown) | undefined): () => void {
    let end: (() => unknown) | undefined;
    const follow = (state: AppState) => {
      if (isSeen(state)) end ??= begin() ?? (() => {});
      else stop();
    };
    const stop = () => {
      end?.();
      end = undefined;
    };
    follow(this.state);
    const stopListening = this.listen(follow);
    return () => {
      stopListening();
      stop();
    };
  }

  /** Runs `lookAgain` whenever the user comes back after so long that what he left here is old. */
  afterLongAway(lookAgain: () => unknown): () => void {
    let leftAt = Number.POSITIVE_INFINITY;
    const stop = this.whileSeen(() => {
      if (Date.now() - leftAt > LONG_AWAY) lookAgain();
      return () => {
        leftAt = Date.now();
      };
    });
    this.looks.add(lookAgain);
    return () => {
      this.looks.delete(lookAgain);
      stop();
    };
  }

  /** The user comes back from another phone, on which he may have changed anything. */
  lookAgain(): void {
    for (const lookAgain of [...this.looks]) lookAgain();
  }

  private enter(state: AppState): void {
    if (state === this.current) return;
    this.current = state;
    // The keyboard leaves with the app, and doesn't come back by itself.
    if (state === 'hidden') (document.activeElement as HTMLElement | null)?.blur();
    for (const listener of this.listeners) listener(state);
  }
}

function seenState(): AppState {
  if (document.visibilityState === 'hidden') return 'hidden';
  return document.hasFocus() ? 'resumed' : 'inactive';
}

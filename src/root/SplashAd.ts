import { makeAutoObservable } from 'mobx';

/** Later than this no ad begins: the user is already busy. */
const latestBegin = 3000;
/** An ad that hasn't appeared by then won't. */
const latestAppearance = 4000;
const duration = 3000;

/** The ad over the root screen right after start: once, and never for long. */
export class SplashAd {
  /** Until it was shown or given up, whether or not there is an ad for this user. */
  open = true;
  private startedAt = 0;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  startTimeout(): void {
    this.startedAt = Date.now();
    this.closeIn(latestBegin);
  }

  /** The SDK was given its place. */
  begin(): void {
    this.closeIn(this.startedAt + latestAppearance - Date.now());
  }

  onEvent(event: 'shown' | 'failed' | 'closed'): void {
    if (event === 'shown') this.closeIn(duration);
    else this.close();
  }

  close(): void {
    clearTimeout(this.timer);
    this.open = false;
  }

  private closeIn(ms: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.close(), ms);
  }
}

import { makeAutoObservable } from 'mobx';

/**
 * If the SDK isn't ready this long after the root screen has opened, no ad is shown, because the user is
 * already using the app.
 */
const SDK_TIMEOUT_MS = 3000;
/** If the ad hasn't appeared this long after the root screen has opened, it is no longer shown. */
const APPEARANCE_TIMEOUT_MS = 4000;
/** The ad closes this long after it has appeared. */
const DURATION_MS = 3000;

/** The ad that covers the root screen when the app starts. It is shown once, and closes automatically. */
export class SplashAd {
  /**
   * True until the ad closes or times out. `RootController.showsSplashAd` also checks whether the user should
   * see ads.
   */
  isOpen = true;
  private startedAt = 0;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  startTimeout(): void {
    this.startedAt = Date.now();
    this.closeAfter(SDK_TIMEOUT_MS);
  }

  /** Call this when the SDK starts to load the ad. */
  onSdkStarted(): void {
    this.closeAfter(this.startedAt + APPEARANCE_TIMEOUT_MS - Date.now());
  }

  onEvent(event: 'shown' | 'failed' | 'closed'): void {
    if (event === 'shown') this.closeAfter(DURATION_MS);
    else this.close();
  }

  close(): void {
    clearTimeout(this.timer);
    this.isOpen = false;
  }

  private closeAfter(delayMs: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.close(), delayMs);
  }
}

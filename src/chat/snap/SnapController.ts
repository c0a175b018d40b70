import { makeAutoObservable, runInAction } from 'mobx';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';

const MAX_VIEW_SECONDS = 5;
/** After a short tap, the photo stays visible for this long. */
const MIN_VIEW_MS = 1000;

export interface SnapOptions {
  /** The path of the photo on the sender's phone, or an empty string. */
  local: string;
  url: string;
  /** Marks the photo as viewed. Resolves to false if the user may no longer view it. */
  requestView(): Promise<boolean>;
  close(): void;
}

/**
 * Shows a snap, a photo that can be viewed only once. The photo is visible while the user presses it, for a
 * few seconds at most.
 */
export class SnapController implements PageController {
  /**
   * `requesting` means that the user has pressed the photo and waits for the server's permission to view it.
   */
  state: 'loading' | 'covered' | 'requesting' | 'visible' | 'failed' = 'loading';
  file?: Blob = undefined;
  secondsLeft = MAX_VIEW_SECONDS;
  private isPressed = false;
  private visibleSince = 0;
  private countdown?: ReturnType<typeof setInterval>;
  private closeTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly services: Pick<Services, 'openMedia'>,
    private readonly signal: AbortSignal,
    private readonly options: SnapOptions,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async ready(): Promise<void> {
    try {
      const { local, url } = this.options;
      const download = () => this.services.openMedia(url);
      const file = await (local ? this.services.openMedia(local).catch(download) : download());
      runInAction(() => {
        this.file = file;
      });
    } catch {
      this.fail();
    }
  }

  close(): void {
    clearInterval(this.countdown);
    clearTimeout(this.closeTimer);
  }

  /** Called when the browser has decoded the photo. */
  onDecoded(): void {
    this.state = 'covered';
  }

  /** Called if the photo can't be loaded or decoded. The user can still view it later. */
  fail(): void {
    this.state = 'failed';
  }

  async press(): Promise<void> {
    this.isPressed = true;
    if (this.state !== 'covered') return;
    this.state = 'requesting';
    let canShow = false;
    try {
      canShow = (await this.options.requestView()) && !this.signal.aborted;
    } finally {
      this.setState(canShow ? 'visible' : 'covered');
    }
    if (canShow) this.startCountdown();
  }

  /** Closes the photo, but not before `MIN_VIEW_MS` have passed. */
  release(): void {
    this.isPressed = false;
    if (this.state !== 'visible') return;
    clearTimeout(this.closeTimer);
    const closeAt = this.visibleSince + MIN_VIEW_MS;
    this.closeTimer = setTimeout(this.options.close, Math.max(0, closeAt - Date.now()));
  }

  /** A MobX action, because `press` changes the state after an `await`. */
  private setState(state: SnapController['state']): void {
    this.state = state;
  }

  private startCountdown(): void {
    this.visibleSince = Date.now();
    this.countdown = setInterval(this.countDown, 1000);
    if (!this.isPressed) this.release();
  }

  private countDown(): void {
    this.secondsLeft--;
    if (this.secondsLeft < 1) this.options.close();
  }
}

import { makeAutoObservable, runInAction } from 'mobx';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';

/** In seconds. */
const MAX_SECONDS = 5;
/** In ms: a finger that only tapped has seen something, too. */
const MIN_PRESS = 1000;

interface SnapOptions {
  local: string;
  url: string;
  /** It is about to be uncovered. False when it must not be. */
  spend(): Promise<boolean>;
  close(): void;
}

/** A picture that shows while a finger rests on it, for five seconds at most, and once. */
export class SnapController implements PageController {
  file?: Blob = undefined;
  hasFailed = false;
  /** A finger rests on it, and the picture is still to be had. */
  isAsking = false;
  isUncovered = false;
  secondsLeft = MAX_SECONDS;
  private isHeld = false;
  private since = 0;
  private ticker?: ReturnType<typeof setInterval>;
  private ending?: ReturnType<typeof setTimeout>;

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
      const fetch = () => this.services.openMedia(url);
      const file = await (local ? this.services.openMedia(local).catch(fetch) : fetch());
      runInAction(() => {
        this.file = file;
      });
    } catch {
      this.fail();
    }
  }

  close(): void {
    clearInterval(this.ticker);
    clearTimeout(this.ending);
  }

  /** It can't be had, or is no picture. Nothing was seen, so nothing is spent. */
  fail(): void {
    this.hasFailed = true;
  }

  async hold(): Promise<void> {
    this.isHeld = true;
    if (this.isUncovered || this.isAsking) return;
    this.isAsking = true;
    const isGranted = await this.options.spend();
    runInAction(() => {
      this.isAsking = false;
      this.isUncovered = isGranted && !this.signal.aborted;
    });
    if (!this.isUncovered) return;
    this.since = Date.now();
    this.ticker = setInterval(this.tick, 1000);
    if (!this.isHeld) this.release();
  }

  release(): void {
    this.isHeld = false;
    if (!this.isUncovered) return;
    clearTimeout(this.ending);
    this.ending = setTimeout(this.options.close, Math.max(0, this.since + MIN_PRESS - Date.now()));
  }

  private tick(): void {
    runInAction(() => {
      this.secondsLeft--;
    });
    if (this.secondsLeft < 1) this.options.close();
  }
}

import { makeAutoObservable, runInAction } from 'mobx';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';

/** In seconds. */
const MAX_SECONDS = 5;
/** In ms: a finger that only tapped has seen something, too. */
const MIN_PRESS = 1000;

interface SnapOptions {
  url: string;
  /** The picture is uncovered for the first time. */
  onSeen(): void;
  close(): void;
}

/** A picture that shows while a finger rests on it, for five seconds at most, and once. */
export class SnapController implements PageController {
  file?: Blob = undefined;
  hasFailed = false;
  isUncovered = false;
  secondsLeft = MAX_SECONDS;
  private since = 0;
  private ticker?: ReturnType<typeof setInterval>;
  private ending?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly services: Pick<Services, 'openMedia'>,
    private readonly options: SnapOptions,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async ready(): Promise<void> {
    try {
      const file = await this.services.openMedia(this.options.url);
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

  hold(): void {
    if (this.isUncovered) return;
    this.isUncovered = true;
    this.since = Date.now();
    this.ticker = setInterval(this.tick, 1000);
    this.options.onSeen();
  }

  release(): void {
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

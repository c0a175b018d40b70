import { makeAutoObservable, runInAction } from 'mobx';

/** Answers that follow each other this closely would be the same. */
const THROTTLE = 1000;

/** The unread messages of all conversations that aren't muted, as the database counts them. */
export class UnreadTotal {
  count = 0;
  private lastRefresh = Number.NEGATIVE_INFINITY;
  private round = 0;

  constructor(private readonly countUnread: () => Promise<number>) {
    makeAutoObservable<this, 'countUnread' | 'lastRefresh' | 'round'>(this, {
      countUnread: false,
      lastRefresh: false,
      round: false,
    });
  }

  /** With `force`, something has changed for certain. */
  async refresh(force = false): Promise<void> {
    const now = performance.now();
    if (!force && now - this.lastRefresh < THROTTLE) return;
    this.lastRefresh = now;
    const round = ++this.round;
    const count = await this.countUnread();
    runInAction(() => {
      if (round === this.round) this.count = count;
    });
  }

  /** Nothing is unread any more; a count that still runs is outdated. */
  clear(): void {
    this.round++;
    this.lastRefresh = Number.NEGATIVE_INFINITY;
    this.count = 0;
  }
}

import { makeAutoObservable, runInAction } from 'mobx';

/** The unread messages of all conversations that aren't muted, as the database counts them. */
export class UnreadTotal {
  count = 0;
  private isOutdated = false;
  private isCounting = false;
  /** Grows when what was counted until then has lost its meaning. */
  private round = 0;

  constructor(private readonly countUnread: () => Promise<number>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Many changes at once cost two counts at most. */
  async refresh(): Promise<void> {
    this.isOutdated = true;
    if (this.isCounting) return;
    this.isCounting = true;
    try {
      while (this.isOutdated) await this.countOnce();
    } finally {
      this.isCounting = false;
    }
  }

  /** Nothing is unread any more. */
  clear(): void {
    this.round++;
    this.count = 0;
  }

  private async countOnce(): Promise<void> {
    this.isOutdated = false;
    const { round } = this;
    const count = await this.countUnread();
    runInAction(() => {
      if (round === this.round) this.count = count;
    });
  }
}

import { makeAutoObservable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';

/**
 * Loads data for a page and holds the server's reply. Until the server answers, `reply` contains the cached
 * reply. If the request fails, the last known reply stays.
 */
export class CachedQuery<Reply> {
  /** Undefined until a cached reply or the server's reply has been loaded. */
  reply?: Reply = undefined;
  hasFailed = false;
  /** True if the server has reported that the requested item doesn't exist. */
  isMissing = false;
  private latestRequest?: Promise<Reply | undefined> = undefined;

  constructor(private readonly fetch: (onMissing: () => void) => Promise<Reply | undefined>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Loads the cached reply and the server's reply at the same time. Resolves with the server's reply. */
  async open(): Promise<Reply | undefined> {
    const loading = this.load();
    await this.restore();
    return loading;
  }

  /** Loads only the cached reply, for pages that have to wait before they send their request. */
  async restore(): Promise<void> {
    const cached = await cachedReply(() => this.fetch(() => {}));
    runInAction(() => {
      this.reply ??= cached;
    });
  }

  async load(): Promise<Reply | undefined> {
    this.hasFailed = false;
    let isMissing = false;
    const request = this.fetch(() => {
      isMissing = true;
    });
    this.latestRequest = request;
    const reply = await request;
    // A newer request is running, and its reply will be more recent.
    if (this.latestRequest !== request) return reply;
    runInAction(() => {
      this.reply = reply ?? this.reply;
      this.hasFailed = !reply && !isMissing;
      if (!this.hasFailed) this.isMissing = isMissing;
    });
    return reply;
  }

  /** Replaces the reply to show a change by the user, without sending another request. */
  setReply(reply: Reply): void {
    this.reply = reply;
  }
}

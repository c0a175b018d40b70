import { makeAutoObservable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/callApi';

/**
 * What the server says to one question of a page. Until it has answered, what the phone kept of its last answer stands
 * there; where it doesn't answer, what is known stays.
 */
export class CachedQuery<Reply> {
  /** Nothing until the phone or the server has told. */
  reply?: Reply = undefined;
  hasFailed = false;
  /** The server has no such thing, or no longer. */
  isMissing = false;
  private latestRequest?: Promise<Reply | undefined> = undefined;

  constructor(private readonly fetch: (onMissing: () => void) => Promise<Reply | undefined>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** For a page that opens. Gives what the server says, if it does. */
  async open(): Promise<Reply | undefined> {
    const loading = this.load();
    await this.restore();
    return loading;
  }

  /** For one that has to wait before it asks. */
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
    // An older answer doesn't know what has happened since.
    if (this.latestRequest !== request) return reply;
    runInAction(() => {
      this.reply = reply ?? this.reply;
      this.hasFailed = !reply && !isMissing;
      if (!this.hasFailed) this.isMissing = isMissing;
    });
    return reply;
  }

  /** The user has changed it. */
  setReply(reply: Reply): void {
    this.reply = reply;
  }
}

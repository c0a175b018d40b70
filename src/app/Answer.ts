import { makeAutoObservable, runInAction } from 'mobx';
import { keptReply } from '@/api/client/callApi';

/**
 * What the server says to one question of a page. Until it has answered, what the phone kept of its last answer stands
 * there; where it doesn't answer, what is known stays.
 */
export class Answer<Reply> {
  /** Nothing until the phone or the server has told. */
  reply?: Reply = undefined;
  hasFailed = false;
  /** The server has no such thing, or no longer. */
  isMissing = false;
  private latest?: Promise<Reply | undefined> = undefined;

  constructor(private readonly ask: (onMissing: () => void) => Promise<Reply | undefined>) {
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
    const kept = await keptReply(() => this.ask(() => {}));
    runInAction(() => {
      this.reply ??= kept;
    });
  }

  async load(): Promise<Reply | undefined> {
    this.hasFailed = false;
    let isMissing = false;
    const asked = this.ask(() => {
      isMissing = true;
    });
    this.latest = asked;
    const reply = await asked;
    // An older answer doesn't know what has happened since.
    if (this.latest !== asked) return reply;
    runInAction(() => {
      this.reply = reply ?? this.reply;
      this.hasFailed = !reply && !isMissing;
      if (!this.hasFailed) this.isMissing = isMissing;
    });
    return reply;
  }

  /** The user has changed it. */
  change(reply: Reply): void {
    this.reply = reply;
  }
}

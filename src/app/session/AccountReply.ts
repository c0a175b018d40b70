import { create, type DescMessage, type MessageShape } from '@bufbuild/protobuf';
import { makeObservable, observable, runInAction } from 'mobx';
import { cachedReply } from '@/api/client/cachedReply';
import type { ApiSession } from '@/api/client/environment';
import { nextTimestamp } from '../sync/logicalClock';

/** The server's latest reply about the signed-in account. It is empty until a reply has been loaded. */
export class AccountReply<Schema extends DescMessage> {
  value: MessageShape<Schema>;
  /** The logical time at which the latest reply was requested. */
  private requestedAt = 0;

  constructor(
    private readonly schema: Schema,
    private readonly session: Pick<ApiSession, 'token'>,
    private readonly fetch: () => Promise<MessageShape<Schema> | undefined>,
  ) {
    this.value = create(schema);
    makeObservable(this, { value: observable });
  }

  /** Loads the cached reply, unless the value is replaced in the meantime. */
  async restore(): Promise<void> {
    const before = this.value;
    const cached = await cachedReply(this.fetch);
    if (cached && this.value === before) this.set(cached);
  }

  /** Resolves with false if the server didn't answer, or if the session has ended in the meantime. */
  async refresh(): Promise<boolean> {
    const { token } = this.session;
    if (!token) return false;
    const requestedAt = nextTimestamp();
    const reply = await this.fetch();
    if (!reply || this.session.token !== token) return false;
    const isOutdated = requestedAt < this.requestedAt;
    if (!isOutdated) {
      this.requestedAt = requestedAt;
      this.set(reply);
    }
    return true;
  }

  clear(): void {
    this.set(create(this.schema));
  }

  private set(value: MessageShape<Schema>): void {
    runInAction(() => {
      this.value = value;
    });
  }
}

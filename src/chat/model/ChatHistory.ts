import { makeAutoObservable, runInAction } from 'mobx';
import { Backoff, retryOnReconnect } from '@/api/client/untilReachable';
import { SingleFlight } from '@/app/SingleFlight';
import type { MessageRecord } from '@/im/client/store/records';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';

const RETRY_DELAY = 3000;

/** So many pages of this size are read for a message that is far back. */
const MAX_PAGES = 500;
const FAR_PAGE = 200;

/** Brings a chat's stored messages, a page at a time, from the newest back. */
export class ChatHistory {
  noMore = false;
  private readonly loading = new SingleFlight((size?: number) => this.loadPage(size));
  /** The answers for which it was asked what they quote. */
  private readonly searchedFor = new Set<string>();

  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** One page at a time, however often it is asked for. */
  loadMore(size?: number): Promise<void> {
    if (this.noMore || this.context.signal.aborted) return Promise.resolve();
    return this.loading.run(size);
  }

  /** Reads on until a message is here, however far back it is; nothing when it is there no more. */
  async readBackTo(find: () => MessageRecord | undefined): Promise<MessageRecord | undefined> {
    const { signal } = this.context;
    for (let pages = 0; !find() && !this.noMore && !signal.aborted && pages < MAX_PAGES; pages++) {
      await this.loadMore(FAR_PAGE);
    }
    return find();
  }

  /** The phone may have this answer, and not yet what it answers. */
  async fetchQuoted(message: MessageRecord): Promise<void> {
    const { im, channel, signal } = this.context;
    const { clientMsgNo, body } = message;
    const orderSeq = (body.reply?.messageSeq ?? 0) * 1000;
    if (orderSeq === 0 || this.searchedFor.has(clientMsgNo) || signal.aborted) return;
    this.searchedFor.add(clientMsgNo);
    const from = { orderSeq, contain: true, size: 1 };
    const { messages, hasMore, isComplete } = await im.messages.syncChannelMessages(channel, from);
    const answer = await im.messages.getWithClientMsgNo(clientMsgNo);
    if (answer?.quoted) {
      this.messages.replace(answer);
    } else if (!isComplete || (hasMore && messages.length === 0)) {
      // The server couldn't be reached.
      retryOnReconnect(() => {
        this.searchedFor.delete(clientMsgNo);
        void this.fetchQuoted(message);
      });
    }
  }

  /** Takes in what has just come, and fetches what lies before it: the phone may have been away for long. */
  receive(messages: readonly MessageRecord[]): void {
    const before = this.messages.findLast((message) => message.messageSeq > 0);
    const next = messages.find((message) => message.messageSeq > 0);
    this.messages.add(messages);
    if (before && next && next.messageSeq > before.messageSeq + 1)
      this.closeGap(before.orderSeq, next.orderSeq).catch(this.context.services.reportError);
  }

  /**
   * Messages on either side of a gap, by their places in the chat, are here: those between them are fetched until both
   * ends meet, however often the line breaks.
   */
  private async closeGap(before: number, reached: number): Promise<void> {
    const { im, channel, signal } = this.context;
    const backoff = new Backoff();
    for (let orderSeq = before; orderSeq < reached && !signal.aborted; ) {
      const from = { orderSeq, direction: 'newer' as const };
      const { messages, isComplete } = await im.messages.syncChannelMessages(channel, from);
      if (isComplete) {
        this.messages.add(messages);
        orderSeq = messages.at(-1)?.orderSeq ?? reached;
      } else {
        await backoff.wait();
      }
    }
  }

  /** What came since then stays. A page of what is gone may still be on its way. */
  async clear(): Promise<void> {
    this.messages.clear();
    while (this.loading.isRunning) await this.loading.run();
    this.messages.clear();
    runInAction(() => {
      this.noMore = false;
    });
    await this.loadMore();
  }

  private async loadPage(size?: number): Promise<void> {
    const { im, channel, services } = this.context;
    if (!(await im.untilStoreOpen())) return;
    const from = { orderSeq: this.messages.oldest?.orderSeq ?? 0, size };
    const show = (messages: readonly MessageRecord[]) => this.messages.add(messages);
    const { messages, hasMore, isComplete } = await im.messages.syncChannelMessages(channel, from, show);
    const before = this.messages.oldest;
    show(messages);
    if (!isComplete) {
      const [oldest, newest] = [messages[0]!, messages.at(-1)!];
      this.closeGap(oldest.orderSeq, from.orderSeq || newest.orderSeq).catch(services.reportError);
    }
    runInAction(() => {
      this.noMore = !hasMore;
    });
    if (!hasMore) return;
    if (messages.length > 0) {
      // The list asks again when it has grown. If all had come another way meanwhile, it did so while this was running.
      if (this.messages.oldest === before) await this.loadPage(size);
      return;
    }
    // The server couldn't be reached. Whoever goes on asking must not call it without a pause.
    await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY));
    // Who has read to the end, or sees none, has nothing to scroll that would ask again.
    retryOnReconnect(() => void this.loadMore());
  }
}

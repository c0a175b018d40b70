import { makeAutoObservable, runInAction } from 'mobx';
import { Backoff, retryOnReconnect } from '@/api/client/untilReachable';
import { SingleFlight } from '@/app/SingleFlight';
import { type MessageRecord, orderSeqOf } from '@/im/client/store/records';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';

const RETRY_DELAY_MS = 3000;

/** Limits the search for an older message, such as a quoted one. */
const MAX_SEARCH_PAGES = 500;
const SEARCH_PAGE_SIZE = 200;

/** Loads the messages of a chat page by page, from the newest to the oldest. */
export class ChatHistory {
  noMore = false;
  private readonly loading = new SingleFlight((size?: number) => this.loadPage(size));
  /** The `clientMsgNo` of replies whose quoted message was already requested. */
  private readonly requestedQuotes = new Set<string>();

  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Loads the next older page. While a page is loading, further calls wait for that one. */
  loadMore(size?: number): Promise<void> {
    if (this.noMore || this.context.signal.aborted) return Promise.resolve();
    return this.loading.run(size);
  }

  /** Loads older pages until `find` returns a message. Undefined if the message no longer exists. */
  async readBackTo(find: () => MessageRecord | undefined): Promise<MessageRecord | undefined> {
    const { signal } = this.context;
    for (let pages = 0; !find() && !this.noMore && !signal.aborted && pages < MAX_SEARCH_PAGES; pages++) {
      await this.loadMore(SEARCH_PAGE_SIZE);
    }
    return find();
  }

  /** Loads the message that a reply quotes, if the phone doesn't have it yet. */
  async fetchQuoted(message: MessageRecord): Promise<void> {
    const { im, channel, signal } = this.context;
    const { clientMsgNo, body } = message;
    const orderSeq = orderSeqOf(body.reply?.messageSeq ?? 0);
    if (orderSeq === 0 || this.requestedQuotes.has(clientMsgNo) || signal.aborted) return;
    this.requestedQuotes.add(clientMsgNo);
    const from = { orderSeq, isInclusive: true, size: 1 };
    const { messages, hasMore, isComplete } = await im.messages.syncChannelMessages(channel, from);
    const reply = await im.messages.getWithClientMsgNo(clientMsgNo);
    if (reply?.quoted) {
      this.messages.replace(reply);
    } else if (!isComplete || (hasMore && messages.length === 0)) {
      // The server couldn't be reached.
      retryOnReconnect(() => {
        this.requestedQuotes.delete(clientMsgNo);
        void this.fetchQuoted(message);
      });
    }
  }

  /** Adds new messages, and loads any that the phone has missed before them. */
  receive(messages: readonly MessageRecord[]): void {
    const before = this.messages.findLast((message) => message.messageSeq > 0);
    const next = messages.find((message) => message.messageSeq > 0);
    this.messages.add(messages);
    if (before && next && next.messageSeq > before.messageSeq + 1)
      this.closeGap(before.orderSeq, next.orderSeq).catch(this.context.services.reportError);
  }

  /** Loads all messages between two values of `orderSeq`. Retries after connection failures. */
  private async closeGap(start: number, end: number): Promise<void> {
    const { im, channel, signal } = this.context;
    const backoff = new Backoff();
    for (let orderSeq = start; orderSeq < end && !signal.aborted; ) {
      const from = { orderSeq, direction: 'newer' as const };
      const { messages, isComplete } = await im.messages.syncChannelMessages(channel, from);
      if (isComplete) {
        this.messages.add(messages);
        orderSeq = messages.at(-1)?.orderSeq ?? end;
      } else {
        await backoff.wait();
      }
    }
  }

  /** Reloads the chat after its history was cleared. A running request may still return cleared messages. */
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
      // The list requests the next page when it grows. If it grew while this request was running, that
      // request was ignored, so load the next page here.
      if (this.messages.oldest === before) await this.loadPage(size);
      return;
    }
    // The server couldn't be reached. The list may ask again immediately, so wait before the next request.
    await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
    // If the list can't be scrolled any further, nothing else would trigger the next request.
    retryOnReconnect(() => void this.loadMore());
  }
}

import { makeAutoObservable, runInAction } from 'mobx';
import type { MessageManager } from '@/im/client/messages/MessageManager';
import type { ChannelKey, MessageRecord } from '@/im/client/store/records';
import type { ChatMessages } from './ChatMessages';

const PAUSE = 3000;

/** Brings a chat's stored messages, a page at a time, from the newest back. */
export class ChatHistory {
  noMore = false;
  private loading?: Promise<void> = undefined;
  /** The smallest order number loaded so far: the next page ends before it. */
  private oldestOrderSeq = 0;

  constructor(
    private readonly store: MessageManager,
    private readonly channel: ChannelKey,
    private readonly messages: ChatMessages,
  ) {
    makeAutoObservable<this, 'store' | 'channel' | 'messages' | 'loading' | 'oldestOrderSeq'>(this, {
      store: false,
      channel: false,
      messages: false,
      loading: false,
      oldestOrderSeq: false,
    });
  }

  /** One page at a time, however often it is asked for. */
  loadMore(): Promise<void> {
    if (this.noMore) return Promise.resolve();
    this.loading ??= this.loadPage().finally(() => {
      this.loading = undefined;
    });
    return this.loading;
  }

  /**
   * What came after a long time away may not follow the newest message here. The messages between them are
   * fetched until both ends meet.
   */
  async closeGap(before: MessageRecord, reached: number): Promise<void> {
    let { orderSeq } = before;
    while (orderSeq < reached) {
      const page = await this.store.syncChannelMessages(this.channel, { orderSeq, direction: 'newer' });
      const last = page.messages.at(-1);
      if (!last) return;
      this.messages.add(page.messages);
      orderSeq = last.orderSeq;
    }
  }

  clear(): void {
    this.messages.clear();
    this.noMore = true;
  }

  private async loadPage(): Promise<void> {
    const from = { orderSeq: this.oldestOrderSeq };
    const show = (messages: readonly MessageRecord[]) => this.show(messages);
    const { messages, hasMore } = await this.store.syncChannelMessages(this.channel, from, show);
    this.show(messages);
    runInAction(() => {
      this.noMore = !hasMore;
    });
    // The server couldn't be reached. Whoever goes on asking must not call it without a pause.
    if (hasMore && messages.length === 0) await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }

  private show(messages: readonly MessageRecord[]): void {
    this.messages.add(messages);
    this.oldestOrderSeq = messages[0]?.orderSeq ?? this.oldestOrderSeq;
  }
}

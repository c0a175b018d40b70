import { Backoff } from '@/api/client/Backoff';
import type { MessageRecord } from '@/im/client/store/records';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';

/** Loads messages that are missing between loaded ones, for example because the phone was offline. */
export class HistoryGaps {
  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
  ) {}

  /**
   * Loads all messages between `older` and `newer` in the background. Does nothing if `older` isn't older
   * than `newer`.
   */
  fill(older: MessageRecord, newer: MessageRecord): void {
    this.loadBetween(older.orderSeq, newer.orderSeq).catch(this.context.services.reportError);
  }

  /** Retries after connection failures, until the chat is closed. */
  private async loadBetween(start: number, end: number): Promise<void> {
    const { im, channel, signal } = this.context;
    const backoff = new Backoff();
    let orderSeq = start;
    while (orderSeq < end && !signal.aborted) {
      const from = { orderSeq, direction: 'newer' as const };
      const { messages, isComplete } = await im.messages.syncChannelMessages(channel, from);
      if (isComplete) {
        this.messages.addHistory(messages);
        orderSeq = messages.at(-1)?.orderSeq ?? end;
      } else {
        await backoff.wait();
      }
    }
  }
}

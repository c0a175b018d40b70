import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import { hasPageFailed } from '@/im/client/messages/HistoryLoader';
import { type MessageRecord, orderSeqOf } from '@/im/client/store/records';
import type { ChatContext } from './ChatContext';
import type { ChatMessages } from './ChatMessages';

/** Loads quoted messages that the phone doesn't have yet. */
export class QuotedMessages {
  /** The `clientMsgNo` of replies whose quoted message was already requested. */
  private readonly requestedBy = new Set<string>();

  constructor(
    private readonly context: ChatContext,
    private readonly messages: ChatMessages,
  ) {}

  /** Loads the message that a reply quotes. The chat then shows the reply together with that message. */
  async loadFor(reply: MessageRecord): Promise<void> {
    const { im, channel, signal } = this.context;
    const { clientMsgNo, body } = reply;
    const orderSeq = orderSeqOf(body.reply?.messageSeq ?? 0);
    if (orderSeq === 0 || this.requestedBy.has(clientMsgNo) || signal.aborted) return;
    this.requestedBy.add(clientMsgNo);
    const from = { orderSeq, isInclusive: true, size: 1 };
    const page = await im.messages.syncChannelMessages(channel, from);
    const isServerUnreachable = !page.isComplete || hasPageFailed(page);
    const replyWithQuote = await im.messages.getWithClientMsgNo(clientMsgNo);
    if (replyWithQuote?.quoted) {
      this.messages.replace(replyWithQuote);
    } else if (isServerUnreachable) {
      retryOnReconnect(() => {
        this.requestedBy.delete(clientMsgNo);
        void this.loadFor(reply);
      });
    }
  }
}

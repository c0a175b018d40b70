import type { ChannelDao } from './ChannelDao';
import type { ConversationDao } from './ConversationDao';
import type { MessageDao, SendResult } from './MessageDao';
import {
  type ChannelKey,
  type ConversationItem,
  type MessageChange,
  type MessageChanges,
  type MessageRecord,
  MessageStatus,
  MIN_SENDING_ORDER_SEQ,
  type UnsentChats,
} from './records';

interface StoredOutgoing {
  assigned: Pick<MessageRecord, 'clientSeq' | 'orderSeq'>;
  conversation?: ConversationItem;
}

/** Stores the messages that the user sends, and whether the server has accepted them. */
export class OutgoingMessages {
  constructor(
    private readonly messages: MessageDao,
    private readonly conversations: ConversationDao,
    private readonly channels: ChannelDao,
  ) {}

  /**
   * Adds a message at the end of its chat, before it is sent. With `wasDraft`, deletes the chat's draft.
   * Returns the fields that the database has assigned to the message, and its conversation.
   */
  add(message: MessageRecord, wasDraft: boolean): StoredOutgoing {
    const orderSeq = this.messages.nextSendingOrderSeq(message);
    const clientSeq = this.messages.insert({ ...message, orderSeq });
    if (clientSeq === undefined) throw new Error('Message was not persisted');
    if (wasDraft && this.channels.get(message)?.extra?.draftText) {
      this.channels.updateExtra(message, { draftText: null });
    }
    return { assigned: { clientSeq, orderSeq }, conversation: this.conversations.updateLastMessage(message) };
  }

  /**
   * Stores whether a message was sent or has failed. Returns undefined if the result is a failure, but the
   * message is already marked as sent. The returned change contains the conversation only if the chat list
   * shows this message, or has shown it until now.
   */
  saveResult(result: SendResult & ChannelKey): MessageChange | undefined {
    // A message that has just failed moves up, so that it comes before the messages that are still being sent.
    const hasSendingPosition = result.orderSeq > MIN_SENDING_ORDER_SEQ;
    const orderSeq = hasSendingPosition ? this.messages.nextOrderSeq(result) : result.orderSeq;
    if (!this.messages.saveResult({ ...result, orderSeq })) return undefined;
    const message = this.messages.byClientMsgNo(result.clientMsgNo)!;
    const before = this.conversations.get(result);
    const conversation = this.conversations.refreshLastMessage(result);
    const wasShown = before?.lastClientMsgNo === result.clientMsgNo;
    const isShown = conversation?.lastClientMsgNo === result.clientMsgNo;
    return { message, conversation: wasShown || isShown ? conversation : undefined };
  }

  /**
   * Moves a failed message to the end of its chat, and marks it as being sent. `timestamp` is the new time in
   * seconds. Returns undefined if the user has deleted the message.
   */
  startResend(clientMsgNo: string, timestamp: number): MessageChange | undefined {
    const message = this.messages.byClientMsgNo(clientMsgNo);
    if (!message || message.isDeleted) return undefined;
    if (message.status === MessageStatus.sent) return { message };
    const orderSeq = this.messages.nextSendingOrderSeq(message);
    const sending = { ...message, orderSeq, timestamp, status: MessageStatus.sending };
    this.messages.saveResult(sending);
    return { message: sending, conversation: this.conversations.updateLastMessage(message) };
  }

  /**
   * Marks unsent messages as failed if they are older than `before`, a time in seconds. Returns the other
   * unsent messages, oldest first.
   */
  failUnsent(before: number): MessageRecord[] {
    const unsent = this.messages.sending();
    for (const message of unsent) {
      if (message.timestamp < before) this.saveResult({ ...message, status: MessageStatus.failed });
    }
    return unsent.filter(({ timestamp }) => timestamp >= before);
  }

  /** Marks refused messages as failed, so that the user can send them again. */
  reopenRefused(channel: ChannelKey): MessageChanges {
    const changes: MessageChanges = { messages: [], conversations: [] };
    for (const refused of this.messages.refused(channel)) {
      const change = this.saveResult({ ...refused, status: MessageStatus.failed });
      if (change) changes.messages.push(change.message);
      if (change?.conversation) changes.conversations.push(change.conversation);
    }
    return changes;
  }

  getUnsentChats(): UnsentChats {
    return { messages: this.messages.unsent(), drafts: this.channels.drafts() };
  }

  /** Restores the unsent messages and drafts that were saved before a logout deleted the database. */
  addUnsentChats({ messages, drafts }: UnsentChats): void {
    for (const draft of drafts) this.channels.save(draft);
    for (const message of messages) {
      const isNew = this.messages.insert({ ...message, clientSeq: 0 }) !== undefined;
      if (isNew) this.conversations.updateLastMessage(message);
    }
  }
}

import { makeAutoObservable, observable, untracked } from 'mobx';
import type { MessageRecord } from '@/im/client/store/records';
import { type MessageBlock, MessageBlocks } from './MessageBlocks';
import { ReplyIndex } from './ReplyIndex';

/**
 * The messages of an open chat, in order. Each message is observable on its own, so that a row re-renders
 * only when its own message changes. The list observes `blocks`.
 */
export class ChatMessages {
  private readonly order = new MessageBlocks();
  private readonly records = observable.map<string, MessageRecord>(undefined, { deep: false });
  private readonly clientMsgNosById = observable.map<string, string>(undefined, { deep: false });
  private readonly replyIndex = new ReplyIndex();

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Oldest first. */
  get blocks(): readonly MessageBlock[] {
    return this.order.all;
  }

  get(clientMsgNo: string): MessageRecord | undefined {
    return this.records.get(clientMsgNo);
  }

  /** Whether the message was recalled or deleted. Also true for messages that aren't loaded. */
  isGone(clientMsgNo: string): boolean {
    return this.get(clientMsgNo)?.extra.revoke ?? true;
  }

  /** If the message isn't loaded yet, observers are notified when it is. */
  getByMessageId(messageId: string): MessageRecord | undefined {
    return this.get(this.clientMsgNosById.get(messageId) ?? '');
  }

  /** Reads a message without observing it, for values that never change, such as its author. */
  peek(clientMsgNo: string): MessageRecord {
    return untracked(() => this.records.get(clientMsgNo)!);
  }

  /** Oldest first. */
  get all(): MessageRecord[] {
    return this.blocks.flatMap(({ clientMsgNos }) =>
      clientMsgNos.map((clientMsgNo) => this.records.get(clientMsgNo)!),
    );
  }

  get oldest(): MessageRecord | undefined {
    return this.get(this.order.oldest ?? '');
  }

  get newest(): MessageRecord | undefined {
    return this.get(this.order.newest ?? '');
  }

  /** The `messageSeq` of the newest message that the server has accepted. */
  get newestSeq(): number {
    return this.findLast((message) => message.messageSeq > 0)?.messageSeq ?? 0;
  }

  /** Adds messages from the chat's history in the right order, and skips those that are already loaded. */
  addHistory(messages: readonly MessageRecord[]): void {
    const { oldest } = this;
    const added = this.storeMissing(messages);
    // Pages of the history are usually older than all loaded messages. Those are added in whole blocks, which
    // is faster than finding a place for each message.
    const older = oldest ? added.filter((message) => compareOrder(message, oldest) < 0) : added;
    this.order.prepend(older.map(({ clientMsgNo }) => clientMsgNo));
    for (const message of added.slice(older.length)) this.insert(message);
  }

  /** Like `addHistory`, for messages that were sent or received while the chat is open. */
  addNew(messages: readonly MessageRecord[]): void {
    for (const message of this.storeMissing(messages)) this.insert(message);
  }

  /** Replaces a message with its current version, and moves it if its order has changed. */
  replace(message: MessageRecord): void {
    const { clientMsgNo, messageId, orderSeq } = message;
    for (const reply of this.repliesTo(clientMsgNo, messageId)) this.store({ ...reply, quoted: message });
    const before = this.records.get(clientMsgNo);
    if (!before) return;
    this.store(message);
    if (before.orderSeq === orderSeq || this.isInPlace(message)) return;
    this.order.remove(clientMsgNo);
    this.insert(message);
  }

  remove(clientMsgNo: string): void {
    const message = this.records.get(clientMsgNo);
    for (const reply of this.repliesTo(clientMsgNo, message?.messageId)) {
      const quoted = message ?? reply.quoted;
      if (quoted) this.store({ ...reply, quoted: { ...quoted, isDeleted: true } });
    }
    if (!message) return;
    this.order.remove(clientMsgNo);
    this.records.delete(clientMsgNo);
    this.clientMsgNosById.delete(message.messageId);
  }

  clear(): void {
    this.order.clear();
    this.records.clear();
    this.clientMsgNosById.clear();
    this.replyIndex.clear();
  }

  blockOf(clientMsgNo: string): MessageBlock | undefined {
    return this.order.blockOf(clientMsgNo);
  }

  findLast(test: (message: MessageRecord) => boolean): MessageRecord | undefined {
    for (const { clientMsgNos } of this.blocks.toReversed()) {
      const found = clientMsgNos.findLast((clientMsgNo) => test(this.records.get(clientMsgNo)!));
      if (found !== undefined) return this.records.get(found);
    }
    return undefined;
  }

  /** Returns the loaded replies to a message. The message itself doesn't have to be loaded. */
  private repliesTo(clientMsgNo: string, messageId?: string): MessageRecord[] {
    const replyNos = [...this.replyIndex.repliesTo(clientMsgNo, messageId)];
    return replyNos.flatMap((replyNo) => this.records.get(replyNo) ?? []);
  }

  /** Stores the messages that aren't loaded yet, and returns them in the right order. */
  private storeMissing(messages: readonly MessageRecord[]): MessageRecord[] {
    const missing = messages.filter(({ clientMsgNo }) => !this.records.has(clientMsgNo)).sort(compareOrder);
    for (const message of missing) this.store(message);
    return missing;
  }

  private store(message: MessageRecord): void {
    const { clientMsgNo, messageId } = message;
    this.records.set(clientMsgNo, message);
    if (messageId) this.clientMsgNosById.set(messageId, clientMsgNo);
    this.replyIndex.add(message);
  }

  /** Whether the message is still in the right order with the messages before and after it. */
  private isInPlace(message: MessageRecord): boolean {
    const { all } = this;
    const index = all.findLastIndex(({ clientMsgNo }) => clientMsgNo === message.clientMsgNo);
    const previous = all[index - 1];
    const next = all[index + 1];
    const isAfterPrevious = !previous || compareOrder(previous, message) < 0;
    const isBeforeNext = !next || compareOrder(message, next) <= 0;
    return isAfterPrevious && isBeforeNext;
  }

  private insert(message: MessageRecord): void {
    const previous = this.findLast((other) => compareOrder(other, message) < 0);
    this.order.insertAfter(previous?.clientMsgNo, message.clientMsgNo);
  }
}

const compareOrder = (one: MessageRecord, other: MessageRecord) =>
  one.orderSeq - other.orderSeq || one.clientSeq - other.clientSeq;

import { makeAutoObservable, observable, untracked } from 'mobx';
import type { MessageRecord } from '@/im/client/store/records';
import { ReplyIndex } from './ReplyIndex';

/** The message list renders messages in blocks of this size. */
const BLOCK_SIZE = 2;

let lastId = 0;

/** Adjacent messages, oldest first, which the list renders together. */
export class MessageBlock {
  readonly id = ++lastId;

  constructor(
    public clientMsgNos: readonly string[],
    /** Whether the messages arrived while the chat was open. */
    readonly isLive = false,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }
}

/**
 * The messages of an open chat, in order. Each message is observable on its own, so that a row re-renders
 * only when its own message changes. The list observes `blocks`.
 */
export class ChatMessages {
  /** Oldest first. */
  blocks: readonly MessageBlock[] = [];
  private readonly records = observable.map<string, MessageRecord>(undefined, { deep: false });
  private readonly clientMsgNosById = observable.map<string, string>(undefined, { deep: false });
  private readonly replyIndex = new ReplyIndex();

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get(clientMsgNo: string): MessageRecord | undefined {
    return this.records.get(clientMsgNo);
  }

  /** Whether the message was recalled or deleted. */
  isGone(clientMsgNo: string): boolean {
    return this.get(clientMsgNo)?.extra.revoke ?? true;
  }

  /** If the message isn't loaded yet, observers are notified when it is. */
  getByMessageId(messageId: string): MessageRecord | undefined {
    return this.get(this.clientMsgNosById.get(messageId) ?? '');
  }

  /** Reads a message without observing it, for values that never change, such as its time and author. */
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
    return this.get(this.blocks[0]?.clientMsgNos[0] ?? '');
  }

  get newest(): MessageRecord | undefined {
    return this.get(this.blocks.at(-1)?.clientMsgNos.at(-1) ?? '');
  }

  /** The `messageSeq` of the newest message that the server has accepted. */
  get newestSeq(): number {
    return this.findLast((message) => message.messageSeq > 0)?.messageSeq ?? 0;
  }

  /** Adds messages in the right order, and skips those that are already loaded. */
  add(messages: readonly MessageRecord[]): void {
    const added = messages.filter((message) => !this.records.has(message.clientMsgNo)).sort(compareOrder);
    for (const message of added) this.store(message);
    const { oldest } = this;
    const older = oldest ? added.filter((message) => compareOrder(message, oldest) < 0) : added;
    const others = added.slice(older.length);
    if (older.length > 0) this.blocks = [...splitIntoBlocks(older), ...this.blocks];
    for (const message of others) this.insert(message);
  }

  /** Replaces a message with its current version, and moves it if its order has changed. */
  replace(message: MessageRecord): void {
    const { clientMsgNo, orderSeq } = message;
    this.updateQuotes(clientMsgNo, message);
    const before = this.records.get(clientMsgNo);
    if (!before) return;
    this.store(message);
    if (before.orderSeq === orderSeq || this.isInPlace(message)) return;
    this.removeFromBlock(clientMsgNo);
    this.insert(message);
  }

  remove(clientMsgNo: string): void {
    const message = this.records.get(clientMsgNo);
    this.updateQuotes(clientMsgNo, { ...message, isDeleted: true });
    if (!message) return;
    this.removeFromBlock(clientMsgNo);
    this.records.delete(clientMsgNo);
    this.clientMsgNosById.delete(message.messageId);
  }

  clear(): void {
    this.blocks = [];
    this.records.clear();
    this.clientMsgNosById.clear();
    this.replyIndex.clear();
  }

  blockOf(clientMsgNo: string): MessageBlock | undefined {
    return this.blocks.findLast(({ clientMsgNos }) => clientMsgNos.includes(clientMsgNo));
  }

  findLast(test: (message: MessageRecord) => boolean): MessageRecord | undefined {
    for (const { clientMsgNos } of this.blocks.toReversed()) {
      const found = clientMsgNos.findLast((clientMsgNo) => test(this.records.get(clientMsgNo)!));
      if (found !== undefined) return this.records.get(found);
    }
    return undefined;
  }

  /** Updates the quote in all replies to a message. The message itself doesn't have to be loaded. */
  private updateQuotes(clientMsgNo: string, changes: Partial<MessageRecord>): void {
    for (const replyNo of this.replyIndex.repliesTo(clientMsgNo, changes.messageId)) {
      const reply = this.records.get(replyNo);
      if (reply) this.store({ ...reply, quoted: { ...reply.quoted, ...changes } as MessageRecord });
    }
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
    const { clientMsgNo } = message;
    const previous = this.findLast((other) => compareOrder(other, message) < 0)?.clientMsgNo;
    if (previous === undefined) {
      this.blocks = [new MessageBlock([clientMsgNo]), ...this.blocks];
      return;
    }
    const block = this.blockOf(previous)!;
    const index = block.clientMsgNos.indexOf(previous) + 1;
    const isNewest = index === block.clientMsgNos.length && block === this.blocks.at(-1);
    const canExtendBlock = block.isLive && block.clientMsgNos.length < BLOCK_SIZE;
    if (isNewest && !canExtendBlock) {
      this.blocks = [...this.blocks, new MessageBlock([clientMsgNo], true)];
    } else {
      block.clientMsgNos = block.clientMsgNos.toSpliced(index, 0, clientMsgNo);
    }
  }

  private removeFromBlock(clientMsgNo: string): void {
    const block = this.blockOf(clientMsgNo)!;
    block.clientMsgNos = block.clientMsgNos.filter((other) => other !== clientMsgNo);
    if (block.clientMsgNos.length === 0) this.blocks = this.blocks.filter((other) => other !== block);
  }
}

const compareOrder = (one: MessageRecord, other: MessageRecord) =>
  one.orderSeq - other.orderSeq || one.clientSeq - other.clientSeq;

function splitIntoBlocks(messages: readonly MessageRecord[]): MessageBlock[] {
  const count = Math.ceil(messages.length / BLOCK_SIZE);
  return Array.from({ length: count }, (_, index) => {
    const part = messages.slice(index * BLOCK_SIZE, (index + 1) * BLOCK_SIZE);
    return new MessageBlock(part.map((message) => message.clientMsgNo));
  });
}

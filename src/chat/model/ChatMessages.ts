import { makeAutoObservable, observable, untracked } from 'mobx';
import type { MessageRecord } from '@/im/client/store/records';

/** How many messages a list draws or leaves out at once. */
const BLOCK_SIZE = 2;

let lastId = 0;

/** Messages that stand next to each other, by their client numbers, oldest first. */
export class MessageBlock {
  readonly id = ++lastId;

  constructor(
    public clientMsgNos: readonly string[],
    /** They came while the chat was open. */
    readonly isNews = false,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }
}

/**
 * The messages of an open chat, in their order. Each has a cell of its own: whoever reads one message is told when
 * that one changes, and a list learns of new ones by their blocks.
 */
export class ChatMessages {
  /** Oldest first. */
  blocks: readonly MessageBlock[] = [];
  private readonly cells = observable.map<string, MessageRecord>(undefined, { deep: false });
  private readonly numbersById = observable.map<string, string>(undefined, { deep: false });
  /** The answers to a message, by its client number and by its id: of one that isn't here only either is known. */
  private readonly answers = new Map<string, Set<string>>();

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get(clientMsgNo: string): MessageRecord | undefined {
    return this.cells.get(clientMsgNo);
  }

  /** Recalled or deleted: nothing that it held stays open. */
  isGone(clientMsgNo: string): boolean {
    return this.get(clientMsgNo)?.extra.revoke ?? true;
  }

  /** By the server's id; whoever asks for one that isn't here yet is told when it comes. */
  byId(messageId: string): MessageRecord | undefined {
    const clientMsgNo = this.numbersById.get(messageId);
    return clientMsgNo === undefined ? undefined : this.cells.get(clientMsgNo);
  }

  /** For what never changes of a message, as its time and its writer: whoever looks here is told of no change. */
  peek(clientMsgNo: string): MessageRecord {
    return untracked(() => this.cells.get(clientMsgNo)!);
  }

  /** Oldest first. */
  get all(): MessageRecord[] {
    return this.blocks.flatMap(({ clientMsgNos }) =>
      clientMsgNos.map((clientMsgNo) => this.cells.get(clientMsgNo)!),
    );
  }

  get oldest(): MessageRecord | undefined {
    const clientMsgNo = this.blocks[0]?.clientMsgNos[0];
    return clientMsgNo === undefined ? undefined : this.cells.get(clientMsgNo);
  }

  get newest(): MessageRecord | undefined {
    const clientMsgNo = this.blocks.at(-1)?.clientMsgNos.at(-1);
    return clientMsgNo === undefined ? undefined : this.cells.get(clientMsgNo);
  }

  /** The largest number that the server gave to one of them. */
  get newestSeq(): number {
    return this.findLast((message) => message.messageSeq > 0)?.messageSeq ?? 0;
  }

  /** Takes in those that aren't here yet, each at its place. */
  add(messages: readonly MessageRecord[]): void {
    const fresh = messages.filter((message) => !this.cells.has(message.clientMsgNo)).sort(inOrder);
    const { oldest } = this;
    for (const message of fresh) this.keep(message);
    const older = oldest ? fresh.filter((message) => inOrder(message, oldest) < 0) : fresh;
    if (older.length > 0) this.blocks = [...inBlocks(older), ...this.blocks];
    for (const message of fresh.slice(older.length)) this.place(message);
  }

  /** The same message as it is now. */
  replace(message: MessageRecord): void {
    const { clientMsgNo, orderSeq } = message;
    this.changeQuoted(clientMsgNo, message);
    const before = this.cells.get(clientMsgNo);
    if (!before) return;
    this.keep(message);
    if (before.orderSeq === orderSeq || this.isInPlace(message)) return;
    this.takeOut(clientMsgNo);
    this.place(message);
  }

  remove(clientMsgNo: string): void {
    const message = this.cells.get(clientMsgNo);
    this.changeQuoted(clientMsgNo, { ...message, isDeleted: true });
    if (!message) return;
    this.takeOut(clientMsgNo);
    this.cells.delete(clientMsgNo);
    this.numbersById.delete(message.messageId);
  }

  clear(): void {
    this.blocks = [];
    this.cells.clear();
    this.numbersById.clear();
    this.answers.clear();
  }

  findLast(test: (message: MessageRecord) => boolean): MessageRecord | undefined {
    for (const { clientMsgNos } of this.blocks.toReversed()) {
      const found = clientMsgNos.findLast((clientMsgNo) => test(this.cells.get(clientMsgNo)!));
      if (found !== undefined) return this.cells.get(found);
    }
    return undefined;
  }

  /** Answers show the message that they quote as it is now, also one that isn't here. */
  private changeQuoted(clientMsgNo: string, changes: Partial<MessageRecord>): void {
    const names = [clientMsgNo, changes.messageId ?? ''];
    for (const other of new Set(names.flatMap((name) => [...(this.answers.get(name) ?? [])]))) {
      const answer = this.cells.get(other);
      if (answer) this.keep({ ...answer, quoted: { ...answer.quoted, ...changes } as MessageRecord });
    }
  }

  private keep(message: MessageRecord): void {
    const { clientMsgNo, messageId, quoted, body } = message;
    this.cells.set(clientMsgNo, message);
    if (messageId) this.numbersById.set(messageId, clientMsgNo);
    for (const name of [quoted?.clientMsgNo, body.reply?.messageId]) {
      if (name) this.answers.set(name, (this.answers.get(name) ?? new Set()).add(clientMsgNo));
    }
  }

  /** Whether only later ones stand behind it, and an earlier one before it. */
  private isInPlace(message: MessageRecord): boolean {
    let isFound = false;
    const before = this.findLast((other) => {
      if (isFound || inOrder(other, message) < 0) return true;
      isFound = other.clientMsgNo === message.clientMsgNo;
      return false;
    });
    return isFound && (!before || inOrder(before, message) < 0);
  }

  private place(message: MessageRecord): void {
    const { clientMsgNo } = message;
    const before = this.findLast((other) => inOrder(other, message) < 0)?.clientMsgNo;
    if (before === undefined) {
      this.blocks = [new MessageBlock([clientMsgNo]), ...this.blocks];
      return;
    }
    const block = this.blocks.findLast(({ clientMsgNos }) => clientMsgNos.includes(before))!;
    const place = block.clientMsgNos.indexOf(before) + 1;
    const isNewest = place === block.clientMsgNos.length && block === this.blocks.at(-1);
    if (isNewest && (!block.isNews || block.clientMsgNos.length >= BLOCK_SIZE)) {
      this.blocks = [...this.blocks, new MessageBlock([clientMsgNo], true)];
    } else {
      block.clientMsgNos = block.clientMsgNos.toSpliced(place, 0, clientMsgNo);
    }
  }

  private takeOut(clientMsgNo: string): void {
    const block = this.blocks.findLast(({ clientMsgNos }) => clientMsgNos.includes(clientMsgNo))!;
    block.clientMsgNos = block.clientMsgNos.filter((other) => other !== clientMsgNo);
    if (block.clientMsgNos.length === 0) this.blocks = this.blocks.filter((other) => other !== block);
  }
}

const inOrder = (one: MessageRecord, other: MessageRecord) =>
  one.orderSeq - other.orderSeq || one.clientSeq - other.clientSeq;

function inBlocks(messages: readonly MessageRecord[]): MessageBlock[] {
  const count = Math.ceil(messages.length / BLOCK_SIZE);
  return Array.from({ length: count }, (_, index) => {
    const part = messages.slice(index * BLOCK_SIZE, (index + 1) * BLOCK_SIZE);
    return new MessageBlock(part.map((message) => message.clientMsgNo));
  });
}

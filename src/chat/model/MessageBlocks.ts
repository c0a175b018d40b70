import { makeAutoObservable } from 'mobx';

/**
 * The message list renders and removes whole blocks while the user scrolls. Small blocks keep each frame
 * short.
 */
const BLOCK_SIZE = 2;

let lastId = 0;

/** Adjacent messages, oldest first, which the list renders together. */
export class MessageBlock {
  readonly id = ++lastId;

  constructor(
    public clientMsgNos: readonly string[],
    /** Whether the messages arrived while the chat was open. Screen readers announce only these. */
    readonly isLive = false,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }
}

/** The order of a chat's messages, divided into blocks. */
export class MessageBlocks {
  /** Oldest first. */
  all: readonly MessageBlock[] = [];

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get oldest(): string | undefined {
    return this.all[0]?.clientMsgNos[0];
  }

  get newest(): string | undefined {
    return this.all.at(-1)?.clientMsgNos.at(-1);
  }

  blockOf(clientMsgNo: string): MessageBlock | undefined {
    return this.all.findLast(({ clientMsgNos }) => clientMsgNos.includes(clientMsgNo));
  }

  /** Adds messages before all others. */
  prepend(clientMsgNos: readonly string[]): void {
    const count = Math.ceil(clientMsgNos.length / BLOCK_SIZE);
    const added = Array.from(
      { length: count },
      (_, index) => new MessageBlock(clientMsgNos.slice(index * BLOCK_SIZE, (index + 1) * BLOCK_SIZE)),
    );
    if (count > 0) this.all = [...added, ...this.all];
  }

  /**
   * Adds a message after `previous`, or before all others if `previous` is undefined. A message that becomes
   * the newest one is live.
   */
  insertAfter(previous: string | undefined, clientMsgNo: string): void {
    if (previous === this.newest) {
      this.append(clientMsgNo);
    } else if (previous === undefined) {
      this.prepend([clientMsgNo]);
    } else {
      const block = this.blockOf(previous)!;
      const index = block.clientMsgNos.indexOf(previous) + 1;
      block.clientMsgNos = block.clientMsgNos.toSpliced(index, 0, clientMsgNo);
    }
  }

  remove(clientMsgNo: string): void {
    const block = this.blockOf(clientMsgNo)!;
    block.clientMsgNos = block.clientMsgNos.filter((other) => other !== clientMsgNo);
    if (block.clientMsgNos.length === 0) this.all = this.all.filter((other) => other !== block);
  }

  clear(): void {
    this.all = [];
  }

  private append(clientMsgNo: string): void {
    const last = this.all.at(-1);
    if (last?.isLive && last.clientMsgNos.length < BLOCK_SIZE)
      last.clientMsgNos = [...last.clientMsgNos, clientMsgNo];
    else this.all = [...this.all, new MessageBlock([clientMsgNo], true)];
  }
}

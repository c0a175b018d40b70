import { makeAutoObservable } from 'mobx';
import type { ChatMessages, MessageBlock } from '../model/ChatMessages';

/** Where the list and the blocks that are drawn in it stand now. In pixels. */
export interface Look {
  view: Span;
  blocks: readonly Span[];
  /** How far the list is scrolled up from its newest end. */
  scrolled: number;
  /** What a design unit measures. */
  unit: number;
}

interface Span {
  top: number;
  bottom: number;
}

/** Nearly fill a screen. The rest comes with the next frames. */
const AT_FIRST = 6;
/** So many never fit on a screen. */
const SCREENFUL = 10;
/** In heights of the list: up to there blocks are drawn, in twos where they are needed soon, and kept. */
const [CLOSE, NEAR, FAR] = [0.4, 0.8, 1];
/**
 * In design units, as all that is kept: pixels change when a phone is unfolded. All that is drawn moves within the room
 * when that grows, so it does so seldom.
 */
const ROOM = 30_000;
/** Of a message that was never drawn. */
const USUAL_HEIGHT = 50;

/**
 * Virtual scrolling: of a long chat only what lies near the screen is drawn; room is left for the rest. A look at the
 * list draws a few messages at most, so that no frame has much to do.
 */
export class VirtualWindow {
  /** The edges. Without a newest one, all are drawn up to the end of the chat. */
  private oldest?: MessageBlock = undefined;
  private newest?: MessageBlock = undefined;
  private reach = ROOM;
  private readonly heights = new WeakMap<MessageBlock, number>();

  constructor(private readonly messages: ChatMessages) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get start(): number {
    const { blocks } = this.messages;
    const start = this.oldest ? blocks.lastIndexOf(this.oldest) : -1;
    return start >= 0 && start < this.end ? start : Math.max(0, this.end - AT_FIRST);
  }

  get end(): number {
    const { blocks } = this.messages;
    return (this.newest && blocks.lastIndexOf(this.newest) + 1) || blocks.length;
  }

  get blocks(): readonly MessageBlock[] {
    return this.messages.blocks.slice(this.start, this.end);
  }

  /** The list's least height: enough to go on scrolling until the oldest message is drawn. */
  get room(): number {
    return this.start > 0 && this.messages.blocks.length >= SCREENFUL ? this.reach : 0;
  }

  /** The height of all that lies between the drawn blocks and the newest end. */
  get below(): number {
    return this.heightOf(this.messages.blocks.slice(this.end));
  }

  /** Draws what the list has come near to, and drops what it has left. */
  follow({ view, blocks, scrolled, unit }: Look): void {
    const { start, end } = this;
    const [first, last] = [blocks[0]!, blocks.at(-1)!];
    if (first.top > view.bottom || last.bottom < view.top) {
      this.jumpTo(scrolled / unit);
      return;
    }
    if (scrolled / unit > this.reach - ROOM / 2) this.reach += ROOM;
    blocks.forEach(({ top, bottom }, index) => {
      this.heights.set(this.messages.blocks[start + index]!, (bottom - top) / unit);
    });
    const height = view.bottom - view.top;
    const missing = (distance: number) => (distance < height * CLOSE ? 2 : distance < height * NEAR ? 1 : 0);
    const isNear = ({ top, bottom }: Span) =>
      view.top - bottom < height * FAR && top - view.bottom < height * FAR;
    this.draw(
      start + blocks.findIndex(isNear) - missing(view.top - first.top),
      end - blocks.toReversed().findIndex(isNear) + missing(last.bottom - view.bottom),
    );
  }

  /** Draws a block that may lie anywhere, with its neighbours. */
  show(block: MessageBlock): void {
    const index = this.messages.blocks.indexOf(block);
    if (index < this.start || index >= this.end) this.drawRound(index);
  }

  showNewest(): void {
    if (this.newest) this.draw(this.messages.blocks.length - AT_FIRST, this.messages.blocks.length);
  }

  /** The list was dragged so far that nothing near it is drawn. */
  private jumpTo(scrolled: number): void {
    const { blocks } = this.messages;
    let index = blocks.length - 1;
    for (let passed = 0; index > 0; index--) {
      passed += this.heightOf([blocks[index]!]);
      if (passed > scrolled) break;
    }
    this.drawRound(index);
  }

  private drawRound(index: number): void {
    this.draw(index - AT_FIRST / 2, index + AT_FIRST / 2);
  }

  private draw(start: number, end: number): void {
    const { blocks } = this.messages;
    this.oldest = blocks[Math.max(0, start)];
    this.newest = end < blocks.length ? blocks[end - 1] : undefined;
  }

  private heightOf(blocks: readonly MessageBlock[]): number {
    const height = (block: MessageBlock) =>
      this.heights.get(block) ?? block.clientMsgNos.length * USUAL_HEIGHT;
    return blocks.reduce((sum, block) => sum + height(block), 0);
  }
}

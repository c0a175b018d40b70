import { makeAutoObservable, observableRef } from 'mobx';
import type { ChatMessages, MessageBlock } from '../model/ChatMessages';

/** Where the list, and the first and the last block that are drawn, stand now. In pixels. */
export interface Look {
  view: Span;
  first: Span;
  last: Span;
  /** How far the list is scrolled up from its newest end. */
  scrolled: number;
}

interface Span {
  top: number;
  bottom: number;
}

/** Nearly fill a screen. The rest comes with the next frames. */
const AT_FIRST = 3;
/** In heights of the list: so much is drawn beyond its edges at least, and so much at most. */
const [NEAR, FAR] = [0.8, 1.3];
/** Of a message that was never drawn. */
const USUAL_HEIGHT = 50;

/**
 * Of a long chat only what lies near the screen is drawn; boxes of the same height stand for the rest. A look at
 * the list adds or drops one block, so that no frame has much to do.
 */
export class DrawnBlocks {
  /** The edges. Without a newest one, all are drawn up to the end of the chat. */
  private oldest?: MessageBlock = undefined;
  private newest?: MessageBlock = undefined;
  private readonly heights = new WeakMap<MessageBlock, number>();

  constructor(private readonly messages: ChatMessages) {
    makeAutoObservable<this, 'oldest' | 'newest' | 'heights' | 'messages' | 'heightOf'>(this, {
      oldest: observableRef,
      newest: observableRef,
      heights: false,
      messages: false,
      heightOf: false,
    });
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

  /** The heights of what isn't drawn. */
  get above(): number {
    return this.heightOf(this.messages.blocks.slice(0, this.start));
  }

  get below(): number {
    return this.heightOf(this.messages.blocks.slice(this.end));
  }

  /** Draws what the list has come near to or, when nothing is missing, drops what it has left. */
  follow({ view, first, last, scrolled }: Look): void {
    if (first.top > view.bottom || last.bottom < view.top) {
      this.jumpTo(scrolled);
      return;
    }
    const { start, end } = this;
    const height = view.bottom - view.top;
    const [above, below] = [(view.top - first.top) / height, (last.bottom - view.bottom) / height];
    if (above < NEAR && start > 0) this.draw(start - 1, end);
    else if (below < NEAR && end < this.messages.blocks.length) this.draw(start, end + 1);
    else if (above > FAR) this.drop(start, first);
    else if (below > FAR) this.drop(end - 1, last);
  }

  /** Draws a block that may lie anywhere, with its neighbours. */
  show(block: MessageBlock): void {
    const index = this.messages.blocks.indexOf(block);
    if (index < this.start || index >= this.end) this.draw(index - 1, index + 2);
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
    this.draw(index - 1, index + 2);
  }

  private draw(start: number, end: number): void {
    const { blocks } = this.messages;
    this.oldest = blocks[Math.max(0, start)];
    this.newest = end < blocks.length ? blocks[end - 1] : undefined;
  }

  private drop(index: number, { top, bottom }: Span): void {
    const { start, end } = this;
    this.heights.set(this.messages.blocks[index]!, bottom - top);
    this.draw(index === start ? start + 1 : start, index === start ? end : index);
  }

  private heightOf(blocks: readonly MessageBlock[]): number {
    const height = (block: MessageBlock) => this.heights.get(block) ?? block.numbers.length * USUAL_HEIGHT;
    return blocks.reduce((sum, block) => sum + height(block), 0);
  }
}

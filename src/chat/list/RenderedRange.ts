import { makeAutoObservable } from 'mobx';
import type { ChatMessages } from '../model/ChatMessages';
import type { MessageBlock } from '../model/MessageBlocks';

/** The measured positions of the list and of the rendered blocks, in pixels. */
export interface ListLayout {
  viewport: Span;
  blocks: readonly Span[];
  /** How far the list is scrolled up from the newest message. */
  scrolledUp: number;
  pixelsPerUnit: number;
}

interface Span {
  top: number;
  bottom: number;
}

/** The first frame renders only this many blocks, so that the page opens quickly. */
const INITIAL_BLOCKS = 6;
/** A chat with fewer blocks may fit on the screen, and doesn't need to scroll. */
const MIN_BLOCKS_TO_SCROLL = 10;

// These distances are fractions of the viewport's height.

/**
 * If the rendered messages extend less than this beyond the viewport, each update adds two blocks on that
 * side.
 */
const FAST_RENDER_DISTANCE = 0.4;
/**
 * If the rendered messages extend less than this beyond the viewport, each update adds one block on that
 * side.
 */
const RENDER_DISTANCE = 0.8;
/** Blocks that are farther than this from the viewport are removed. */
const KEEP_DISTANCE = 1;

// Heights are in units of 1/375 of the screen width, so that they stay valid when a foldable phone is opened.

/**
 * `minHeight` grows in large steps, because each change of the list's height also moves the messages on the
 * screen.
 */
const MIN_HEIGHT_STEP = 30_000;
/** The assumed height of messages that haven't been rendered yet. */
const ESTIMATED_MESSAGE_HEIGHT = 50;

/**
 * The part of a long chat that the list renders (virtual scrolling). The list leaves empty space for the
 * other messages. Each update adds only a few messages, so that every frame is short.
 */
export class RenderedRange {
  private oldest?: MessageBlock = undefined;
  /**
   * The newest rendered block, or undefined while the newest message of the chat is rendered. In that case,
   * new messages are rendered as soon as they arrive.
   */
  private newest?: MessageBlock = undefined;
  private reservedHeight = MIN_HEIGHT_STEP;
  private readonly heights = new WeakMap<MessageBlock, number>();

  constructor(private readonly messages: ChatMessages) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** The index of the first rendered block. */
  get start(): number {
    // `lastIndexOf` is fast, because the rendered blocks are usually among the newest.
    const { blocks } = this.messages;
    const start = this.oldest ? blocks.lastIndexOf(this.oldest) : -1;
    const isValid = start >= 0 && start < this.end;
    return isValid ? start : Math.max(0, this.end - INITIAL_BLOCKS);
  }

  /** The index after the last rendered block. */
  get end(): number {
    const { blocks } = this.messages;
    const newest = this.newest ? blocks.lastIndexOf(this.newest) : -1;
    return newest >= 0 ? newest + 1 : blocks.length;
  }

  get blocks(): readonly MessageBlock[] {
    return this.messages.blocks.slice(this.start, this.end);
  }

  /**
   * The minimum height of the list. It leaves space for older messages, so that the user can keep scrolling
   * up.
   */
  get minHeight(): number {
    const canScroll = this.start > 0 && this.messages.blocks.length >= MIN_BLOCKS_TO_SCROLL;
    return canScroll ? this.reservedHeight : 0;
  }

  /** The height of the messages that are newer than the range. */
  get heightBelow(): number {
    return this.heightOf(this.messages.blocks.slice(this.end));
  }

  /**
   * Adapts the range to the list's scroll position. `layout.blocks` must be the positions of `this.blocks`.
   */
  update(layout: ListLayout): void {
    const { viewport, blocks, scrolledUp, pixelsPerUnit } = layout;
    const isOutOfView = blocks[0]!.top > viewport.bottom || blocks.at(-1)!.bottom < viewport.top;
    if (isOutOfView) {
      this.jumpTo(scrolledUp / pixelsPerUnit);
      return;
    }
    const heightLeft = this.reservedHeight - scrolledUp / pixelsPerUnit;
    if (heightLeft < MIN_HEIGHT_STEP / 2) this.reservedHeight += MIN_HEIGHT_STEP;
    this.storeHeights(layout);
    this.moveEdges(layout);
  }

  private storeHeights({ blocks, pixelsPerUnit }: ListLayout): void {
    const { start } = this;
    for (const [index, { top, bottom }] of blocks.entries()) {
      this.heights.set(this.messages.blocks[start + index]!, (bottom - top) / pixelsPerUnit);
    }
  }

  /**
   * Adds blocks that have come near the viewport, and removes those
   * that are far away. At least one block must be near the viewport.
   */
  private moveEdges({ viewport, blocks }: ListLayout): void {
    const { start, end } = this;
    const height = viewport.bottom - viewport.top;
    const isNear = ({ top, bottom }: Span) =>
      viewport.top - bottom < height * KEEP_DISTANCE && top - viewport.bottom < height * KEEP_DISTANCE;
    const removedAbove = blocks.findIndex(isNear);
    const removedBelow = blocks.toReversed().findIndex(isNear);
    const addedAbove = blocksToAdd((viewport.top - blocks[0]!.top) / height);
    const addedBelow = blocksToAdd((blocks.at(-1)!.bottom - viewport.bottom) / height);
    this.render(start + removedAbove - addedAbove, end - removedBelow + addedBelow);
  }

  /** Renders a block and those next to it, unless the block is already rendered. */
  show(block: MessageBlock): void {
    const index = this.messages.blocks.indexOf(block);
    if (index < this.start || index >= this.end) this.renderAround(index);
  }

  showNewest(): void {
    if (this.newest) this.render(this.messages.blocks.length - INITIAL_BLOCKS, this.messages.blocks.length);
  }

  /** Renders the messages at a scroll position that is far away from the currently rendered ones. */
  private jumpTo(scrolledUp: number): void {
    const { blocks } = this.messages;
    let index = blocks.length - 1;
    for (let height = 0; index > 0; index--) {
      height += this.heightOf([blocks[index]!]);
      if (height > scrolledUp) break;
    }
    this.renderAround(index);
  }

  private renderAround(index: number): void {
    this.render(index - INITIAL_BLOCKS / 2, index + INITIAL_BLOCKS / 2);
  }

  private render(start: number, end: number): void {
    const { blocks } = this.messages;
    this.oldest = blocks[Math.max(0, start)];
    this.newest = end < blocks.length ? blocks[end - 1] : undefined;
  }

  private heightOf(blocks: readonly MessageBlock[]): number {
    const height = (block: MessageBlock) =>
      this.heights.get(block) ?? block.clientMsgNos.length * ESTIMATED_MESSAGE_HEIGHT;
    return blocks.reduce((sum, block) => sum + height(block), 0);
  }
}

/**
 * Returns how many blocks of messages to add above or below the rendered ones. `distance` is how far the
 * rendered messages extend beyond the viewport, as a fraction of the viewport's height.
 */
function blocksToAdd(distance: number): number {
  if (distance < FAST_RENDER_DISTANCE) return 2;
  return distance < RENDER_DISTANCE ? 1 : 0;
}

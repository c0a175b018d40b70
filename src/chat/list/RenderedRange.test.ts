/*
 * Tests `RenderedRange` without a browser: a simulated list computes where the blocks would be if
 * each were equally tall. `scrollTo` feeds these positions to the range until it settles, and
 * `isRendered` then looks a message up by its number. Each test starts with a new chat and a new
 * range, because a range remembers its edges and measured heights.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { emptyMessage } from '@/im/client/store/messageFromServer';
import { ChatMessages } from '../model/ChatMessages';
import { type ListLayout, RenderedRange } from './RenderedRange';

const MESSAGE_COUNT = 200;
const BLOCK_HEIGHT = 100;
const VIEWPORT_HEIGHT = 800;

let messages: ChatMessages;
let range: RenderedRange;

const message = (number: number) => ({
  ...emptyMessage,
  clientMsgNo: String(number),
  messageSeq: number,
  orderSeq: number * 1000,
});

beforeEach(() => {
  messages = new ChatMessages();
  messages.addHistory(Array.from({ length: MESSAGE_COUNT }, (_, index) => message(index + 1)));
  range = new RenderedRange(messages);
});

/** The layout of the rendered blocks if the list is scrolled up by this many pixels. */
function layoutAt(scrolledUp: number): ListLayout {
  const blocks = range.blocks.map((_, index) => {
    // Counted to the end of the whole chat, not of the range. Scrolled up by 3000, the newest
    // block ends at 800 + 3000 = 3800, and the block with 30 others below it ends at 800, the
    // lower edge of the viewport.
    const blocksBelow = messages.blocks.length - 1 - (range.start + index);
    const bottom = VIEWPORT_HEIGHT + scrolledUp - blocksBelow * BLOCK_HEIGHT;
    return { top: bottom - BLOCK_HEIGHT, bottom };
  });
  return { viewport: { top: 0, bottom: VIEWPORT_HEIGHT }, blocks, scrolledUp, pixelsPerUnit: 1 };
}

/** Updates the range as often as the list does: until nothing changes. Returns the resulting layout. */
function scrollTo(scrolledUp: number): ListLayout {
  // One update adds at most two blocks per side, so a single call isn't enough. The limit turns a
  // range that keeps adding and removing the same block into a failure instead of an endless loop.
  for (let updates = 0; updates < 50; updates++) {
    const { start, end } = range;
    range.update(layoutAt(scrolledUp));
    if (range.start === start && range.end === end) return layoutAt(scrolledUp);
  }
  throw new Error('The range never stops changing');
}

const isRendered = (number: number) =>
  range.blocks.some(({ clientMsgNos }) => clientMsgNos.includes(String(number)));

describe('the message list of a chat', () => {
  it('renders only a few of the newest messages at first', () => {
    expect(isRendered(MESSAGE_COUNT)).toBe(true);
    // Six blocks of 100 pixels make 600, less than the 800 of the viewport.
    expect(range.blocks.length * BLOCK_HEIGHT).toBeLessThan(VIEWPORT_HEIGHT);
  });

  it('renders about one screenful of messages above and below the visible messages', () => {
    const { blocks } = scrollTo(3000);
    const heightAbove = -blocks[0]!.top;
    const heightBelow = blocks.at(-1)!.bottom - VIEWPORT_HEIGHT;
    for (const height of [heightAbove, heightBelow]) {
      expect(height).toBeGreaterThanOrEqual(0.8 * VIEWPORT_HEIGHT);
      // A block is removed only once its nearer edge is 800 pixels away, so the far edge of the
      // last one kept can be almost 900 away.
      expect(height).toBeLessThanOrEqual(VIEWPORT_HEIGHT + BLOCK_HEIGHT);
    }
  });

  it('renders the newest messages again when the user scrolls back to the end of the chat', () => {
    scrollTo(3000);
    expect(isRendered(MESSAGE_COUNT)).toBe(false);
    scrollTo(0);
    expect(isRendered(MESSAGE_COUNT)).toBe(true);
  });

  it('delays rendering a new message while the user is scrolled far up', () => {
    // The range still reaches the end of the chat here, so its end moves along with the new
    // message. After scrolling up, a fixed block marks the end instead.
    messages.addHistory([message(MESSAGE_COUNT + 1)]);
    expect(isRendered(MESSAGE_COUNT + 1)).toBe(true);
    scrollTo(3000);
    messages.addHistory([message(MESSAGE_COUNT + 2)]);
    expect(isRendered(MESSAGE_COUNT + 2)).toBe(false);
  });

  it('renders only the messages nearby when the user jumps to an old message', () => {
    range.show(messages.blocks[0]!);
    expect(isRendered(1)).toBe(true);
    expect(isRendered(MESSAGE_COUNT / 2)).toBe(false);
    range.showNewest();
    expect(isRendered(MESSAGE_COUNT)).toBe(true);
    // Both edges move to the end of the chat, so the messages passed over aren't rendered.
    expect(isRendered(MESSAGE_COUNT / 2)).toBe(false);
  });
});

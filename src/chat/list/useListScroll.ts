import { type RefObject, useCallback, useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import { useScrollScaling } from '@/ui_kit/lists/useScrollScaling';
import type { ChatModel } from '../model/ChatModel';
import type { MessageScroller } from '../model/MessageScrolling';
import { findRow } from './messageElements';
import type { RenderedRange } from './RenderedRange';
import { scrollSmoothly } from './scrollSmoothly';

/** How many blocks to load in advance. Reading from the database is slower than a fast scroll. */
const LOADED_IN_ADVANCE = 60;
/** How long a message stays highlighted after the list has scrolled to it. */
const HIGHLIGHT_MS = 1500;

/** Renders and removes messages while the user scrolls, and lets `chat` scroll the list. */
export function useListScroll(
  chat: ChatModel,
  range: RenderedRange,
  listRef: RefObject<HTMLElement | null>,
): void {
  useScrollScaling(listRef);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // The timeout lets the update run between two frames. The next frame then only has to paint the new
  // messages.
  const updateSoon = useCallback(() => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => updateRange(listRef.current!, range, chat));
  }, [chat, range, listRef]);

  useEffect(() => {
    const list = listRef.current!;
    const onScroll = () => {
      // Undo tiny scrolls past the newest message, which are possible if the list's height isn't a whole
      // number. Otherwise, new messages would be added below the visible part of the list.
      if (list.scrollTop > 0) list.scrollTop = 0;
      reportPosition(chat, list);
      updateSoon();
    };
    list.addEventListener('scroll', onScroll, { passive: true });
    chat.scrolling.scroller = createScroller(chat, range, list);
    return () => {
      clearTimeout(timer.current);
      list.removeEventListener('scroll', onScroll);
      chat.scrolling.scroller = undefined;
    };
  }, [chat, range, listRef, updateSoon]);

  // Each update adds only a few messages. Run another update after every render, until nothing changes.
  useEffect(() => {
    const frame = requestAnimationFrame(updateSoon);
    return () => cancelAnimationFrame(frame);
  });
}

function createScroller(chat: ChatModel, range: RenderedRange, list: HTMLElement): MessageScroller {
  /**
   * Renders messages immediately. The `await` lets the current MobX action end first, because components
   * re-render only then.
   */
  const render = async (messagesToShow: () => void) => {
    await undefined;
    flushSync(messagesToShow);
  };
  return {
    async showNewest() {
      await render(() => range.showNewest());
      void scrollSmoothly(list, () => -list.scrollTop);
    },
    async showMessage(clientMsgNo) {
      await render(() => {
        const block = chat.messages.blockOf(clientMsgNo);
        if (block) range.show(block);
      });
      const row = findRow(list, clientMsgNo);
      if (row) {
        row.animate({ backgroundColor: ['var(--flash)', 'var(--flash)', 'transparent'] }, HIGHLIGHT_MS);
        await scrollSmoothly(list, () => middle(row) - middle(list));
      }
      // If the message was already visible, there was no scroll event, so report the position here.
      reportPosition(chat, list);
    },
    reportPosition: () => reportPosition(chat, list),
  };
}

function reportPosition(chat: ChatModel, list: HTMLElement): void {
  chat.scrolling.onScrolled(isAtNewest(list));
}

/** The list is reversed: `scrollTop` is 0 at the newest message and negative above it. */
export const isAtNewest = (list: Element) => list.scrollTop > -1;

const middle = (element: Element) => {
  const { top, height } = element.getBoundingClientRect();
  return top + height / 2;
};

function updateRange(list: HTMLElement, range: RenderedRange, chat: ChatModel): void {
  const blocks = [...list.querySelectorAll('[data-block]')].map(spanOf);
  // Do nothing while another page covers the chat, because the list then has no size.
  if (blocks.length === 0 || list.clientHeight === 0) return;
  range.update({
    viewport: list.getBoundingClientRect(),
    blocks,
    scrolledUp: -list.scrollTop,
    pixelsPerUnit: pixelsPerUnit(list),
  });
  if (range.start < LOADED_IN_ADVANCE) void chat.history.loadMore();
}

/** Blocks have `display: contents`, so only their children can be measured. */
const spanOf = ({ firstElementChild, lastElementChild }: Element) => ({
  top: firstElementChild!.getBoundingClientRect().top,
  bottom: lastElementChild!.getBoundingClientRect().bottom,
});

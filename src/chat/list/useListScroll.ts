import { type RefObject, useCallback, useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import { useScrollAnchor } from '@/ui_kit/lists/useScrollAnchor';
import type { ChatModel } from '../model/ChatModel';
import { scrollSmoothly } from './scrollSmoothly';
import type { VirtualWindow } from './VirtualWindow';

/** So many blocks beyond the drawn ones are kept ready: a fast finger needs them before the database answers. */
const SPARE = 60;
/** In ms: the message that the user was led to is marked for so long. */
const FLASH = 1500;

/** Lets the drawn part of the list follow its scrolling, and the chat scroll the list. */
export function useListScroll(
  chat: ChatModel,
  drawn: VirtualWindow,
  view: RefObject<HTMLElement | null>,
): void {
  useScrollAnchor(view);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // After this frame, so that the next one only has to paint what comes.
  const followSoon = useCallback(() => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => follow(view.current!, drawn, chat));
  }, [chat, drawn, view]);

  useEffect(() => {
    const list = view.current!;
    const onScroll = () => {
      // A height with a fraction of a pixel leaves room beyond the newest end: there the browser would hold what is in
      // sight, and new messages stay out of it.
      if (list.scrollTop > 0) list.scrollTop = 0;
      chat.readReceipts.onScrolled(isAtNewest(list));
      followSoon();
    };
    list.addEventListener('scroll', onScroll, { passive: true });
    // Whoever asks may be in the middle of a change of the chat: nothing can be drawn before its end.
    chat.scroller = {
      async showNewest() {
        await undefined;
        flushSync(() => drawn.showNewest());
        void scrollSmoothly(list, () => -list.scrollTop);
      },
      async showMessage(clientMsgNo = '') {
        await undefined;
        const block = chat.messages.blocks.findLast(({ clientMsgNos }) => clientMsgNos.includes(clientMsgNo));
        if (block) flushSync(() => drawn.show(block));
        const row = list.querySelector(`[data-testid="message_bubble_${clientMsgNo}"]`);
        row?.animate({ backgroundColor: ['var(--flash)', 'var(--flash)', 'transparent'] }, FLASH);
        if (row) await scrollSmoothly(list, () => middle(row) - middle(list));
        // What is near may have needed no scrolling.
        chat.readReceipts.onScrolled(isAtNewest(list));
      },
    };
    return () => {
      clearTimeout(timer.current);
      list.removeEventListener('scroll', onScroll);
      chat.scroller = undefined;
    };
  }, [chat, drawn, view, followSoon]);

  // Each drawing is followed by another look, once it can be seen, until there is nothing left to add.
  useEffect(() => {
    const frame = requestAnimationFrame(followSoon);
    return () => cancelAnimationFrame(frame);
  });
}

/** The list's origin is its newest end. */
export const isAtNewest = (list: Element) => list.scrollTop > -1;

const middle = (element: Element) => {
  const { top, height } = element.getBoundingClientRect();
  return top + height / 2;
};

function follow(list: HTMLElement, drawn: VirtualWindow, chat: ChatModel): void {
  const blocks = [...list.querySelectorAll('[data-block]')].map(spanOf);
  // A page that lies under another one has no size.
  if (blocks.length === 0 || list.clientHeight === 0) return;
  const unit = pixelsPerUnit(list);
  drawn.follow({ view: list.getBoundingClientRect(), blocks, scrolled: -list.scrollTop, unit });
  if (drawn.start < SPARE) void chat.history.loadMore();
}

/** A block is no box of its own, only what is in it. */
const spanOf = ({ firstElementChild, lastElementChild }: Element) => ({
  top: firstElementChild!.getBoundingClientRect().top,
  bottom: lastElementChild!.getBoundingClientRect().bottom,
});

import { type RefObject, useEffect } from 'react';
import { flushSync } from 'react-dom';
import type { ChatModel } from '../model/ChatModel';
import type { DrawnBlocks } from './DrawnBlocks';
import { glide } from './glide';

/** So many blocks beyond the drawn ones are kept ready: a fast finger needs them before the database answers. */
const SPARE = 15;

/** Lets the drawn part of the list follow its scrolling, and the chat scroll the list. */
export function useListScroll(
  chat: ChatModel,
  drawn: DrawnBlocks,
  view: RefObject<HTMLElement | null>,
): void {
  useEffect(() => {
    const list = view.current!;
    const onScroll = () => {
      chat.menu.close();
      chat.reads.onScrolled(isAtNewest(list));
      look(list, drawn);
      if (drawn.start < SPARE) void chat.history.loadMore();
    };
    list.addEventListener('scroll', onScroll, { passive: true });
    chat.scroller = {
      showNewest() {
        flushSync(() => drawn.showNewest());
        glide(list, () => -list.scrollTop);
      },
      showMessage(clientMsgNo) {
        const block = chat.messages.blocks.findLast(({ numbers }) => numbers.includes(clientMsgNo));
        if (!block) return;
        flushSync(() => drawn.show(block));
        const row = list.querySelector(`[data-testid="message_bubble_${clientMsgNo}"]`);
        if (row) glide(list, () => middle(row) - middle(list));
      },
    };
    return () => {
      list.removeEventListener('scroll', onScroll);
      chat.scroller = undefined;
    };
  }, [chat, drawn, view]);

  // Each drawing is followed by another look, once it can be seen, until there is nothing left to add.
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => {
        look(view.current!, drawn);
        if (drawn.start < SPARE) void chat.history.loadMore();
      });
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  });
}

/** The list's origin is its newest end. */
export const isAtNewest = (list: HTMLElement) => list.scrollTop > -1;

const middle = (element: Element) => {
  const { top, height } = element.getBoundingClientRect();
  return top + height / 2;
};

function look(list: HTMLElement, drawn: DrawnBlocks): void {
  const blocks = list.querySelectorAll('[data-block]');
  const [first, last] = [blocks[0], blocks[blocks.length - 1]];
  // A page that lies under another one has no size.
  if (!first || !last || list.clientHeight === 0) return;
  const view = list.getBoundingClientRect();
  drawn.follow({ view, first: spanOf(first), last: spanOf(last), scrolled: -list.scrollTop });
}

/** A block is no box of its own, only what is in it. */
const spanOf = ({ firstElementChild, lastElementChild }: Element) => ({
  top: firstElementChild!.getBoundingClientRect().top,
  bottom: lastElementChild!.getBoundingClientRect().bottom,
});

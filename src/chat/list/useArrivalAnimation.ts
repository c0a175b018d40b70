import { type RefObject, useLayoutEffect, useRef } from 'react';
import { display } from '@/device/display';
import { isAtNewest } from './useListScroll';

/**
 * New messages push the others up: they all slide to their new places. Where there is room left, the others stay and
 * only the new ones move. Takes the element below the newest one.
 */
export function useArrivalAnimation(end: RefObject<HTMLElement | null>, newest: string | undefined): void {
  /** The newest message so far, and what lay below it. */
  const before = useRef<{ newest?: string; room: number }>(undefined);
  useLayoutEffect(() => {
    const content = end.current!.parentElement!;
    const look = () => {
      before.current = { newest, room: (newest && roomBelow(content, newest)) || 0 };
    };
    if (!before.current) {
      // A page that opens has enough to do: its rows are placed with the first frame.
      const frame = requestAnimationFrame(look);
      return () => cancelAnimationFrame(frame);
    }
    const { newest: last, room } = before.current;
    if (last && last !== newest) slide(content, last, (roomBelow(content, last) ?? 0) - room);
    look();
    return undefined;
  }, [end, newest]);
}

const rowOf = (content: HTMLElement, clientMsgNo: string) =>
  content.querySelector(`[data-testid="message_bubble_${clientMsgNo}"]`);

function roomBelow(content: HTMLElement, clientMsgNo: string): number | undefined {
  const row = rowOf(content, clientMsgNo);
  return row ? content.getBoundingClientRect().bottom - row.getBoundingClientRect().bottom : undefined;
}

function slide(content: HTMLElement, last: string, rise: number): void {
  const before = rowOf(content, last);
  // The newest one was deleted: none has come.
  if (!before) return;
  const list = content.closest('[role="log"]')!;
  // More than a screen at once is what piled up while the phone was away.
  if (rise <= 0 || rise > list.clientHeight || display.prefersLessMotion || !isAtNewest(list)) return;
  const pushed = Math.min(rise, list.scrollHeight - list.clientHeight);
  move(content, pushed);
  const isNew = (row: Element) => before.compareDocumentPosition(row) & Node.DOCUMENT_POSITION_FOLLOWING;
  const rows = [...content.querySelectorAll('[data-testid^="message_bubble_"]'), content.lastElementChild!];
  for (const row of rows.filter(isNew)) move(row, rise - pushed);
}

function move(element: Element, from: number): void {
  if (from === 0) return;
  // One that hasn't ended goes on: their ways add up.
  const options = { duration: 250, easing: 'ease', composite: 'add' } as const;
  element.animate({ transform: [`translateY(${from}px)`, 'translateY(0)'] }, options);
}

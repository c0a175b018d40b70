import { type RefObject, useLayoutEffect, useRef } from 'react';
import { display } from '@/device/display';
import { findRow, findRows, listAround } from './messageElements';
import { isAtNewest } from './useListScroll';

/**
 * Animates new messages: they slide in from below and push the older messages up. If the list isn't full, the
 * older messages stay in place. `endRef` is the element below the newest message.
 */
export function useArrivalAnimation(endRef: RefObject<HTMLElement | null>, newest: string | undefined): void {
  const previous = useRef<{ newest?: string; heightBelow: number }>(undefined);
  useLayoutEffect(() => {
    const content = endRef.current!.parentElement!;
    const measure = () => {
      previous.current = { newest, heightBelow: (newest && heightBelow(content, newest)) || 0 };
    };
    if (!previous.current) {
      // Measuring now would force a reflow and delay the opening of the page.
      const frame = requestAnimationFrame(measure);
      return () => cancelAnimationFrame(frame);
    }
    const { newest: last, heightBelow: lastHeight } = previous.current;
    if (last && last !== newest) slideIn(content, last, (heightBelow(content, last) ?? 0) - lastHeight);
    measure();
    return undefined;
  }, [endRef, newest]);
}

/** The distance from the bottom of a message to the bottom of the list's content. */
function heightBelow(content: HTMLElement, clientMsgNo: string): number | undefined {
  const row = findRow(content, clientMsgNo);
  return row ? content.getBoundingClientRect().bottom - row.getBoundingClientRect().bottom : undefined;
}

/**
 * Slides new messages in from below. `last` is the message that was the newest one before, and `addedHeight`
 * is the height of the new messages.
 */
function slideIn(content: HTMLElement, last: string, addedHeight: number): void {
  const lastRow = findRow(content, last);
  // If the previous newest message was deleted, there is nothing to animate.
  if (!lastRow) return;
  const list = listAround(content)!;
  // If the new messages are taller than the list, they arrived while the app was in the background. Don't
  // animate them.
  const isBacklog = addedHeight > list.clientHeight;
  if (addedHeight <= 0 || isBacklog || display.prefersLessMotion || !isAtNewest(list)) return;
  const pushedUp = Math.min(addedHeight, list.scrollHeight - list.clientHeight);
  slideFrom(content, pushedUp);
  const isNew = (row: Element) => lastRow.compareDocumentPosition(row) & Node.DOCUMENT_POSITION_FOLLOWING;
  const rows = [...findRows(content), content.lastElementChild!];
  for (const row of rows.filter(isNew)) slideFrom(row, addedHeight - pushedUp);
}

function slideFrom(element: Element, offset: number): void {
  if (offset === 0) return;
  // With `add`, an animation that is still running continues, so that the element doesn't jump.
  const options = { duration: 250, easing: 'ease', composite: 'add' } as const;
  element.animate({ transform: [`translateY(${offset}px)`, 'translateY(0)'] }, options);
}

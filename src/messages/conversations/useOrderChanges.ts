import { type PointerEvent, type RefObject, useLayoutEffect, useRef } from 'react';
import { REACTION_TIME_MS, redirectTap } from '@/ui_kit/gestures/keepTapTarget';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import { HEAD_HEIGHT, ROW_HEIGHT } from '../MessagesController';

/** The order of the rows before the last change. */
interface FormerOrder {
  keys: readonly string[];
  changedAt: number;
}

/** Returns the index of the row at a scroll offset, which has the same unit as `ROW_HEIGHT`. */
export const rowAt = (offset: number) => Math.floor((offset - HEAD_HEIGHT) / ROW_HEIGHT);

/**
 * Makes changes of the rows' order easy to follow: the visible rows stay in place if possible, and the others
 * slide together when a row is removed.
 *
 * Right after a change, a tap may still be aimed at the old positions. The returned handler redirects such a
 * tap. It finds the rows by their `data-key`.
 */
export function useOrderChanges(
  keys: readonly string[],
  rows: RefObject<HTMLElement | null>,
  scroller: RefObject<HTMLElement | null>,
): (tap: PointerEvent) => void {
  const renderedKeys = useRef(keys);
  /** Undefined if the visible rows have stayed in place. */
  const formerOrder = useRef<FormerOrder>(undefined);
  useLayoutEffect(() => {
    const previousKeys = renderedKeys.current;
    renderedKeys.current = keys;
    if (previousKeys === keys) return;
    // The scroller is null when a hidden tab is shown again, because this effect runs before the ref is set.
    const hasScrolled = scroller.current !== null && keepScrollPosition(scroller.current, previousKeys, keys);
    formerOrder.current = hasScrolled ? undefined : { keys: previousKeys, changedAt: performance.now() };
    if (previousKeys.length > keys.length) closeGap(rows.current!, previousKeys, keys);
  }, [keys, rows, scroller]);
  return (tap) => {
    if (formerOrder.current) redirectToFormerRow(tap, formerOrder.current);
  };
}

/** Redirects the tap to the row that was at the tapped position before the order changed. */
function redirectToFormerRow(tap: PointerEvent, former: FormerOrder): void {
  const hasNoticedChange = tap.timeStamp > former.changedAt + REACTION_TIME_MS;
  if (hasNoticedChange) return;
  const list = tap.currentTarget;
  const offset = (tap.clientY - list.getBoundingClientRect().top) / pixelsPerUnit(list);
  const formerKey = former.keys[Math.floor(offset / ROW_HEIGHT)];
  const renderedRows = [...list.querySelectorAll<HTMLElement>(':scope > li')];
  const row = renderedRows.find(({ dataset }) => dataset.key === formerKey);
  if (row && !row.contains(tap.target as Node)) redirectTap(row.querySelector('button')!);
}

/**
 * Scrolls down if rows were added above the visible rows, so that the visible rows stay in place. Returns
 * false if there was no need to scroll.
 */
function keepScrollPosition(
  scroller: HTMLElement,
  previousKeys: readonly string[],
  keys: readonly string[],
): boolean {
  const unit = pixelsPerUnit(scroller);
  const topRow = rowAt(scroller.scrollTop / unit);
  const addedAbove = keys.indexOf(previousKeys[topRow] ?? '') - topRow;
  if (topRow < 0 || addedAbove <= 0) return false;
  scroller.scrollTop += addedAbove * ROW_HEIGHT * unit;
  return true;
}

/** Slides the rows below a removed row up into the gap. */
function closeGap(rows: HTMLElement, previousKeys: readonly string[], keys: readonly string[]) {
  const height = ROW_HEIGHT * pixelsPerUnit(rows);
  const gap = previousKeys.findIndex((key, index) => key !== keys[index]) * height;
  const from = { transform: `translateY(${height}px)` };
  for (const row of rows.querySelectorAll<HTMLElement>(':scope > li')) {
    // `offsetTop` is rounded, so the first row below the gap may seem to be slightly above it.
    const isBelowGap = row.offsetTop >= gap - 1;
    if (isBelowGap) row.animate([from, {}], { duration: 200, easing: 'ease' });
  }
}

import { observer } from 'mobx-react-lite';
import { type PointerEvent, type RefObject, useLayoutEffect, useRef } from 'react';
import { REACTION_TIME_MS, redirectTap } from '@/ui_kit/gestures/keepTapTarget';
import { pixelsPerUnit, w } from '@/ui_kit/layout/units';
import { useVisibleRange } from '@/ui_kit/lists/useVisibleRange';
import { HEAD_HEIGHT, type MessagesController, ROW_HEIGHT } from '../MessagesController';
import { ConversationRow } from './ConversationRow';
import styles from './ConversationRows.module.css';

interface ConversationRowsProps {
  messages: MessagesController;
  scroller: RefObject<HTMLElement | null>;
}

/**
 * The order of the rows before the last change. Right after the change, a tap may still be aimed at the old
 * positions.
 */
interface FormerOrder {
  keys: readonly string[];
  changedAt: number;
}

/** The list of conversations. Only the rows in or near the viewport are rendered. */
export const ConversationRows = observer(function ConversationRows(props: ConversationRowsProps) {
  const { messages, scroller } = props;
  const { keys } = messages.list;
  const rows = useRef<HTMLUListElement>(null);
  const range = useVisibleRange(scroller);
  const first = Math.max(rowAt(range.top), 0);
  const formerOrder = useOrderChanges(keys, rows, scroller);
  const keepTapTarget = (event: PointerEvent) => {
    const formerKey = formerOrder.current && formerKeyAt(event, formerOrder.current);
    if (formerKey === undefined) return;
    const row = event.currentTarget.children[keys.indexOf(formerKey) - first];
    if (row && !row.contains(event.target as Node)) redirectTap(row.querySelector('button')!);
  };
  return (
    <ul
      ref={rows}
      onPointerDown={keepTapTarget}
      className={styles.rows}
      style={{ height: w(keys.length * ROW_HEIGHT) }}
    >
      {keys.slice(first, rowAt(range.bottom) + 1).map((key, index) => (
        <li key={key} className={styles.slot} style={{ top: w((first + index) * ROW_HEIGHT) }}>
          <ConversationRow messages={messages} id={key} />
        </li>
      ))}
    </ul>
  );
});

/**
 * Returns the key of the row that was at the tapped position before the order changed. Returns undefined if the
 * user has had enough time to notice the change.
 */
function formerKeyAt(tap: PointerEvent, former: FormerOrder): string | undefined {
  if (tap.timeStamp > former.changedAt + REACTION_TIME_MS) return undefined;
  const list = tap.currentTarget;
  const offset = (tap.clientY - list.getBoundingClientRect().top) / pixelsPerUnit(list);
  return former.keys[Math.floor(offset / ROW_HEIGHT)];
}

/** Returns the index of the row at a scroll offset, which has the same unit as `ROW_HEIGHT`. */
const rowAt = (offset: number) => Math.floor((offset - HEAD_HEIGHT) / ROW_HEIGHT);

/**
 * Keeps the scroll position and animates the rows when the order changes. Returns the former order, or
 * undefined if the visible rows have stayed in place.
 */
function useOrderChanges(
  keys: readonly string[],
  rows: RefObject<HTMLElement | null>,
  scroller: RefObject<HTMLElement | null>,
): RefObject<FormerOrder | undefined> {
  const renderedKeys = useRef(keys);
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
  return formerOrder;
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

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

/** The conversations from top to bottom, of which only those in sight and near it are drawn. */
export const ConversationRows = observer(function ConversationRows(props: ConversationRowsProps) {
  const { messages, scroller } = props;
  const { keys } = messages.list;
  const rows = useRef<HTMLUListElement>(null);
  const range = useVisibleRange(scroller);
  const first = Math.max(rowAt(range.top), 0);
  const seen = useChangedOrder(keys, rows, scroller);
  /** Whoever taps just as another conversation has come up means the one that he saw there. */
  const aim = ({ clientY, timeStamp, target, currentTarget: list }: PointerEvent) => {
    const { keys: old, until } = seen.current;
    if (timeStamp > until) return;
    const place = (clientY - list.getBoundingClientRect().top) / pixelsPerUnit(list) / ROW_HEIGHT;
    const row = list.children[keys.indexOf(old[Math.floor(place)] ?? '') - first];
    if (row && !row.contains(target as Node)) redirectTap(row.querySelector('button')!);
  };
  return (
    <ul
      ref={rows}
      onPointerDown={aim}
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

const rowAt = (place: number) => Math.floor((place - HEAD_HEIGHT) / ROW_HEIGHT);

/**
 * Rows come, go and change places without a jump of what the user looks at. Answers with those that he has just seen
 * elsewhere.
 */
function useChangedOrder(
  keys: readonly string[],
  rows: RefObject<HTMLElement | null>,
  scroller: RefObject<HTMLElement | null>,
) {
  const shown = useRef(keys);
  const seen = useRef({ keys, until: 0 });
  useLayoutEffect(() => {
    const old = shown.current;
    shown.current = keys;
    if (old === keys) return;
    // A tab that shows again draws its rows before the scroller around them is known.
    const isHeld = scroller.current !== null && anchorScroll(scroller.current, old, keys);
    seen.current = { keys: old, until: isHeld ? 0 : performance.now() + REACTION_TIME_MS };
    if (old.length > keys.length) closeGap(rows.current!, old, keys);
  }, [keys, rows, scroller]);
  return seen;
}

/** Whoever has scrolled down goes on seeing the same rows when others come above them. False when they have moved. */
function anchorScroll(scroller: HTMLElement, old: readonly string[], keys: readonly string[]): boolean {
  const unit = pixelsPerUnit(scroller);
  const top = rowAt(scroller.scrollTop / unit);
  const moved = keys.indexOf(old[top] ?? '') - top;
  const isHeld = top >= 0 && moved > 0;
  if (isHeld) scroller.scrollTop += moved * ROW_HEIGHT * unit;
  return isHeld;
}

/** The rows below one that has gone move up into its place. */
function closeGap(rows: HTMLElement, old: readonly string[], keys: readonly string[]) {
  const height = ROW_HEIGHT * pixelsPerUnit(rows);
  const gap = old.findIndex((key, index) => key !== keys[index]) * height;
  const from = { transform: `translateY(${height}px)` };
  for (const row of rows.children as Iterable<HTMLElement> & HTMLCollection) {
    if (row.offsetTop >= gap - 1) row.animate([from, {}], { duration: 200, easing: 'ease' });
  }
}

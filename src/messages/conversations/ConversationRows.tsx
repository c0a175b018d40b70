/*
 * Renders a window of the conversation keys as absolutely placed rows, while the list element
 * keeps the height of all rows so that the scroll length stays right.
 */
import { observer } from 'mobx-react-lite';
import { type RefObject, useRef } from 'react';
import { w } from '@/ui_kit/layout/units';
import { useVisibleRange } from '@/ui_kit/lists/useVisibleRange';
import { type MessagesController, ROW_HEIGHT } from '../MessagesController';
import { ConversationRow } from './ConversationRow';
import styles from './ConversationRows.module.css';
import { rowAt, useOrderChanges } from './useOrderChanges';

interface ConversationRowsProps {
  messages: MessagesController;
  scroller: RefObject<HTMLElement | null>;
}

/** The list of conversations. Only the rows in or near the viewport are rendered. */
export const ConversationRows = observer(function ConversationRows(props: ConversationRowsProps) {
  const { messages, scroller } = props;
  const { keys } = messages.list;
  const rows = useRef<HTMLUListElement>(null);
  const range = useVisibleRange(scroller);
  // Near the top `rowAt` can be negative, and `slice` would count a negative start from the end of
  // the keys.
  const first = Math.max(rowAt(range.top), 0);
  const keepTapTarget = useOrderChanges(keys, rows, scroller);
  // `slice` excludes its end, hence the `+ 1`. Its indexes restart at 0, so with `first` 10 the
  // row at index 2 is placed at 12 row heights.
  return (
    <ul
      ref={rows}
      onPointerDown={keepTapTarget}
      className={styles.rows}
      style={{ height: w(keys.length * ROW_HEIGHT) }}
    >
      {keys.slice(first, rowAt(range.bottom) + 1).map((key, index) => (
        <li key={key} data-key={key} className={styles.slot} style={{ top: w((first + index) * ROW_HEIGHT) }}>
          <ConversationRow messages={messages} id={key} />
        </li>
      ))}
    </ul>
  );
});

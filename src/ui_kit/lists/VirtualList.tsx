import { type ReactElement, type RefObject, useLayoutEffect, useRef } from 'react';
import { Virtualizer } from 'virtua';

interface VirtualListProps<Row> {
  rows: readonly Row[];
  scroller: RefObject<HTMLElement | null>;
  /** How far below the beginning of what scrolls the list starts, in pixels. */
  offset?: number;
  /** New rows come above the first ones also while these are in sight. */
  holdsAtTop?: boolean;
  /** A row, whose key tells it from all others. */
  children: (row: Row, index: number) => ReactElement;
}

/** Draws only the rows in sight and near them. What comes on top moves nothing for whoever reads further down. */
export function VirtualList<Row>({
  rows,
  scroller,
  offset,
  holdsAtTop = false,
  children,
}: VirtualListProps<Row>) {
  const keyAt = (index: number) => (index < rows.length ? children(rows[index]!, index).key : undefined);
  const top = keyAt(0);
  const lastTop = useRef(top);
  useLayoutEffect(() => {
    lastTop.current = top;
  });
  const hasNewTop = top !== lastTop.current && rows.some((_, index) => keyAt(index) === lastTop.current);
  const holds = holdsAtTop || (scroller.current?.scrollTop ?? 0) > 0;
  return (
    <Virtualizer data={rows} scrollRef={scroller} startMargin={offset} shift={hasNewTop && holds}>
      {children}
    </Virtualizer>
  );
}

import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Virtualizer, type VirtualizerHandle } from 'virtua';
import { ListPosition, type ScrolledList } from './ListPosition';
import { useScrollScaling } from './useScrollScaling';

interface VirtualListProps<Row> extends ScrolledList<Row> {
  /** The indexes of rows that are rendered even if they are far from the viewport. */
  keepMounted?: readonly number[];
}

/** A virtualized list. The topmost visible row stays in place when something changes above it. */
export function VirtualList<Row>(props: VirtualListProps<Row>) {
  const { rows, scroller, offset = 0, keepMounted, children } = props;
  const virtualizer = useRef<VirtualizerHandle>(null);
  const [position] = useState(() => new ListPosition(virtualizer, props));
  const rowToKeep = position.findRowToKeep(props);
  useLayoutEffect(() => position.update(props, rowToKeep));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new offset means that the content above has resized
  useEffect(position.restore, [offset]);
  useScrollScaling(scroller, position.scale);
  return (
    <Virtualizer
      ref={virtualizer}
      data={rows}
      scrollRef={scroller}
      startMargin={offset}
      // The virtualizer itself can keep the position if rows are only added above.
      shift={rowToKeep?.isPushedDown ?? false}
      keepMounted={keepMounted}
      onScroll={position.onScroll}
      onResize={position.restore}
    >
      {children}
    </Virtualizer>
  );
}

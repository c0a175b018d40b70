import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { Virtualizer, type VirtualizerHandle } from 'virtua';
import { findMovedRow, type RowList, type RowPosition } from './findMovedRow';
import { useScrollScaling } from './useScrollScaling';

interface VirtualListProps<Row> extends RowList<Row> {
  scroller: RefObject<HTMLElement | null>;
  /** The distance in pixels from the top of the scrolled content to the list. */
  offset?: number;
  /** Keeps the visible rows in place even at the top of the list, where new rows normally push them down. */
  holdsAtTop?: boolean;
  /** The indexes of rows that are rendered even if they are far from the viewport. */
  keepMounted?: readonly number[];
}

/**
 * A virtualized list. The topmost visible row stays in place when something changes above it:
 *
 * - If rows are only added there, the virtualizer adjusts the scroll position (`shift`).
 * - If rows there are removed or replaced, the anchor scrolls back to the row after rendering.
 * - If the screen's width changes, and with it the height of all rows, the anchor does the same.
 */
export function VirtualList<Row>(props: VirtualListProps<Row>) {
  const { rows, scroller, offset = 0, holdsAtTop = false, keepMounted, children } = props;
  const list = useRef<VirtualizerHandle>(null);
  const anchor = useRowAnchor(list, scroller, offset);
  const previousProps = useRef(props);
  /** The rows in the viewport, from top to bottom. Never empty. */
  const visibleRows = useRef<RowPosition[]>([{ index: 0, above: 0 }]);

  const firstVisible = visibleRows.current[0]!;
  const isAtTop = firstVisible.index === 0 && firstVisible.above <= 0;
  const keepsPosition = !isAtTop || holdsAtTop;
  const movedRow = keepsPosition
    ? findMovedRow(previousProps.current, props, visibleRows.current)
    : undefined;
  const isKeptByVirtualizer = movedRow?.isPushedDown ?? false;

  useLayoutEffect(() => {
    // Skip the effect if the props haven't changed. React also runs it when a hidden page is shown again.
    if (previousProps.current === props) return;
    if (previousProps.current.rows !== rows) anchor.release();
    previousProps.current = props;
    if (!movedRow) return;
    visibleRows.current = [movedRow];
    if (!isKeptByVirtualizer) anchor.set(movedRow);
  });
  useScrollScaling(scroller, (factor) => {
    const { index, above } = visibleRows.current[0]!;
    anchor.set({ index, above: above * factor });
  });
  const onScroll = (scrollTop: number) => {
    anchor.onScroll(scrollTop);
    const { findItemIndex, getItemOffset, viewportSize } = list.current!;
    const lastIndex = findItemIndex(scrollTop + viewportSize);
    visibleRows.current = [];
    for (let index = findItemIndex(scrollTop); index <= lastIndex; index++)
      visibleRows.current.push({ index, above: scrollTop - offset - getItemOffset(index) });
  };
  return (
    <Virtualizer
      ref={list}
      data={rows}
      scrollRef={scroller}
      startMargin={offset}
      shift={isKeptByVirtualizer}
      keepMounted={keepMounted}
      onScroll={onScroll}
      onResize={anchor.restore}
    >
      {children}
    </Virtualizer>
  );
}

/**
 * Scrolls a row to a position and keeps it there until the user scrolls, even if the rows or the content
 * above them change their height.
 */
function useRowAnchor(
  list: RefObject<VirtualizerHandle | null>,
  scroller: RefObject<HTMLElement | null>,
  offset: number,
) {
  /** The row to keep in place, and the resulting scroll position. */
  const anchor = useRef<RowPosition & { scrollTop: number }>(undefined);
  const set = ({ index, above }: RowPosition) => {
    const view = scroller.current!;
    view.scrollTop = offset + list.current!.getItemOffset(index) + above;
    anchor.current = { index, above, scrollTop: view.scrollTop };
  };
  const restore = () => {
    if (anchor.current) set(anchor.current);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new offset means that the content above has resized
  useEffect(restore, [offset]);
  const release = () => {
    anchor.current = undefined;
  };
  const onScroll = (scrollTop: number) => {
    const hasUserScrolled = scrollTop !== anchor.current?.scrollTop;
    if (hasUserScrolled) release();
  };
  return { set, restore, release, onScroll };
}

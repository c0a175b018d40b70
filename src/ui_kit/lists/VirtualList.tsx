import { type ReactElement, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { Virtualizer, type VirtualizerHandle } from 'virtua';
import { useScrollAnchor } from './useScrollAnchor';

interface VirtualListProps<Row> {
  rows: readonly Row[];
  scroller: RefObject<HTMLElement | null>;
  /** The distance in pixels from the top of the scrolled content to the list. */
  offset?: number;
  /** Keeps the visible rows in place when rows are added at the top, even if the list is scrolled to its top. */
  holdsAtTop?: boolean;
  /** Renders a row. The element needs a unique key. */
  children: (row: Row, index: number) => ReactElement;
}

interface RowPosition {
  index: number;
  /** How far the row's top is above the top of the viewport, in pixels. Negative if it is below. */
  above: number;
}

/** A virtualized list. Rows that are added or removed above the viewport don't move the visible ones. */
export function VirtualList<Row>(props: VirtualListProps<Row>) {
  const { rows, scroller, offset = 0, holdsAtTop = false, children } = props;
  const list = useRef<VirtualizerHandle>(null);
  const last = useRef(props);
  const visibleRows = useRef<RowPosition[]>([{ index: 0, above: 0 }]);
  /** The row that keeps its position while rows around it are measured, until the user scrolls. */
  const anchor = useRef<RowPosition & { top: number }>(undefined);
  const { index, above } = visibleRows.current[0]!;
  const keepsPosition = holdsAtTop || index > 0 || above > 0;
  const moved = keepsPosition ? findMoved(last.current, props, visibleRows.current) : undefined;
  const added = rows.length - last.current.rows.length;
  const isShifted = moved !== undefined && added > 0 && moved.to === moved.index + added;

  const restoreAnchor = (place: RowPosition | undefined = anchor.current) => {
    if (!place) return;
    const view = scroller.current!;
    view.scrollTop = offset + list.current!.getItemOffset(place.index) + place.above;
    anchor.current = { ...place, top: view.scrollTop };
  };
  useLayoutEffect(() => {
    // When a hidden page is shown again, this runs with unchanged props, and the user may have scrolled since.
    if (last.current === props) return;
    if (last.current.rows !== rows) anchor.current = undefined;
    last.current = props;
    if (!moved) return;
    const place = { index: moved.to, above: moved.above };
    visibleRows.current = [place];
    if (!isShifted) restoreAnchor(place);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new offset means that the content above has resized
  useEffect(() => restoreAnchor(), [offset]);
  useScrollAnchor(scroller, (growth) => {
    const { index, above } = visibleRows.current[0]!;
    restoreAnchor({ index, above: above * growth });
  });
  const onScroll = (top: number) => {
    if (top !== anchor.current?.top) anchor.current = undefined;
    const { findItemIndex, getItemOffset, viewportSize } = list.current!;
    const [first, end] = [findItemIndex(top), findItemIndex(top + viewportSize)];
    visibleRows.current = Array.from({ length: end - first + 1 }, (_, row) => ({
      index: first + row,
      above: top - offset - getItemOffset(first + row),
    }));
  };
  return (
    <Virtualizer
      ref={list}
      data={rows}
      scrollRef={scroller}
      startMargin={offset}
      shift={isShifted}
      onScroll={onScroll}
      onResize={restoreAnchor}
    >
      {children}
    </Virtualizer>
  );
}

type Rows<Row> = Pick<VirtualListProps<Row>, 'rows' | 'children'>;

const keyAt = <Row,>({ rows, children }: Rows<Row>, index: number) =>
  index < rows.length ? children(rows[index]!, index).key : undefined;

/** Finds the new index of the first visible row that still exists. Returns undefined if the top row hasn't moved. */
function findMoved<Row>(last: Rows<Row>, now: Rows<Row>, visibleRows: readonly RowPosition[]) {
  const { index } = visibleRows[0]!;
  if (last.rows === now.rows || keyAt(last, index) === keyAt(now, index)) return undefined;
  const places = new Map(now.rows.map((_, place) => [keyAt(now, place), place]));
  for (const place of visibleRows) {
    const to = places.get(keyAt(last, place.index));
    if (to !== undefined) return { ...place, to };
  }
  return undefined;
}

import { type ReactElement, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { Virtualizer, type VirtualizerHandle } from 'virtua';
import { useScrollAnchor } from './useScrollAnchor';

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

interface Place {
  index: number;
  /** How far above the upper edge of the screen the row begins, in pixels. */
  above: number;
}

/** Draws only the rows in sight and near them. What comes or goes above moves nothing for whoever reads further down. */
export function VirtualList<Row>(props: VirtualListProps<Row>) {
  const { rows, scroller, offset = 0, holdsAtTop = false, children } = props;
  const list = useRef<VirtualizerHandle>(null);
  const last = useRef(props);
  const inSight = useRef<Place[]>([{ index: 0, above: 0 }]);
  /** What stays where it is while rows around it are measured, until the user scrolls on from there. */
  const held = useRef<Place & { top: number }>(undefined);
  const { index, above } = inSight.current[0]!;
  const holds = holdsAtTop || index > 0 || above > 0;
  const moved = holds ? findMoved(last.current, props, inSight.current) : undefined;
  const added = rows.length - last.current.rows.length;
  const isShifted = moved !== undefined && added > 0 && moved.to === moved.index + added;

  const hold = (place: Place | undefined = held.current) => {
    if (!place) return;
    const view = scroller.current!;
    view.scrollTop = offset + list.current!.getItemOffset(place.index) + place.above;
    held.current = { ...place, top: view.scrollTop };
  };
  useLayoutEffect(() => {
    // A page that shows again runs this once more, before what scrolls is known. Its reader may have gone on since.
    if (last.current === props) return;
    if (last.current.rows !== rows) held.current = undefined;
    last.current = props;
    if (!moved) return;
    const place = { index: moved.to, above: moved.above };
    inSight.current = [place];
    if (!isShifted) hold(place);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what stands above the list has grown, too
  useEffect(() => hold(), [offset]);
  useScrollAnchor(scroller, (growth) => {
    const { index, above } = inSight.current[0]!;
    hold({ index, above: above * growth });
  });
  const follow = (top: number) => {
    if (top !== held.current?.top) held.current = undefined;
    const { findItemIndex, getItemOffset, viewportSize } = list.current!;
    const [first, end] = [findItemIndex(top), findItemIndex(top + viewportSize)];
    inSight.current = Array.from({ length: end - first + 1 }, (_, row) => ({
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
      onScroll={follow}
      onResize={hold}
    >
      {children}
    </Virtualizer>
  );
}

type Rows<Row> = Pick<VirtualListProps<Row>, 'rows' | 'children'>;

const keyAt = <Row,>({ rows, children }: Rows<Row>, index: number) =>
  index < rows.length ? children(rows[index]!, index).key : undefined;

/** Where the first row in sight that is still there stands now. Nothing when none has moved. */
function findMoved<Row>(last: Rows<Row>, now: Rows<Row>, inSight: readonly Place[]) {
  const { index } = inSight[0]!;
  if (last.rows === now.rows || keyAt(last, index) === keyAt(now, index)) return undefined;
  const places = new Map(now.rows.map((_, place) => [keyAt(now, place), place]));
  for (const place of inSight) {
    const to = places.get(keyAt(last, place.index));
    if (to !== undefined) return { ...place, to };
  }
  return undefined;
}

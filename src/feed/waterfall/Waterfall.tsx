import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
import { openMenuOnLongPress } from '@/ui_kit/gestures/addLongPressListener';
import { pixelsPerUnit, w } from '@/ui_kit/layout/units';
import { OVERSCAN, STEP, useVisibleRange } from '@/ui_kit/lists/useVisibleRange';
import { WaterfallItem } from '../cards/WaterfallItem';
import { usePostStore } from '../store/postStoreOf';
import { layoutOf } from './layoutOf';
import styles from './Waterfall.module.css';
import type { Tile, WaterfallLayout } from './WaterfallLayout';

export interface WaterfallProps {
  list: {
    readonly items: readonly number[];
    /** Those that a pull has just brought and that move into their places. Others push nothing away. */
    readonly newIds?: ReadonlySet<number>;
  };
  scroller: RefObject<HTMLElement | null>;
}

/** Posts in two columns, of which only those in sight and near it are drawn. */
export const Waterfall = observer(function Waterfall({ list, scroller }: WaterfallProps) {
  const posts = usePostStore();
  const [layout] = useState(() => layoutOf(list, posts));
  const current = layout.get();
  const start = useRef<HTMLDivElement>(null);
  useEffect(() => openMenuOnLongPress(start.current!), []);
  const { top, bottom, updateRange } = useVisibleRange(scroller, start);
  useTileAnchor(scroller, current, top + OVERSCAN, updateRange, list.newIds?.size === 0);
  const tiles = useOneByOne(
    current.between(top, bottom),
    (tile) => tile.top < bottom - OVERSCAN && tile.top + tile.height > top + OVERSCAN,
  );
  return (
    <div ref={start} className={styles.waterfall} style={{ height: w(current.height) }}>
      {tiles.map((tile) => (
        <WaterfallItem key={tile.id} {...tile} isNew={list.newIds?.has(tile.id) ?? false} />
      ))}
    </div>
  );
});

/** Two new tiles would make a slow phone miss a frame: those that are not in sight yet come one after the other. */
function useOneByOne(tiles: readonly Tile[], isInSight: (tile: Tile) => boolean): readonly Tile[] {
  const drawn = useRef<ReadonlySet<number>>(new Set());
  const [, drawMore] = useReducer((count: number) => count + 1, 0);
  const next = tiles.find((tile) => !drawn.current.has(tile.id) && !isInSight(tile));
  const shown = tiles.filter((tile) => tile === next || drawn.current.has(tile.id) || isInSight(tile));
  useEffect(() => {
    drawn.current = new Set(shown.map(({ id }) => id));
    if (shown.length === tiles.length) return;
    const frame = requestAnimationFrame(drawMore);
    return () => cancelAnimationFrame(frame);
  });
  return shown;
}

/** What the user looks at stays where it is when tiles come, go or grow above it. */
function useTileAnchor(
  scroller: RefObject<HTMLElement | null>,
  layout: WaterfallLayout,
  place: number,
  updateRange: RefObject<() => void>,
  holdsAtTop: boolean,
) {
  const last = useRef(layout);
  useLayoutEffect(() => {
    const [seen] = last.current.between(place, place + STEP + 1);
    last.current = layout;
    const now = seen && layout.tile(seen.id);
    // Asking the page where it stands costs a layout: most changes are below.
    if (!now || now.top === seen.top || !scroller.current) return;
    if (scroller.current.scrollTop === 0 && !holdsAtTop) return;
    scroller.current.scrollTop += (now.top - seen.top) * pixelsPerUnit(scroller.current);
    updateRange.current();
  }, [layout, scroller, place, updateRange, holdsAtTop]);
}

import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useLayoutEffect, useMemo, useReducer, useRef } from 'react';
import { openMenuOnLongPress } from '@/ui_kit/gestures/addLongPressListener';
import { pixelsPerUnit, w } from '@/ui_kit/layout/units';
import { OVERSCAN, STEP, useVisibleRange } from '@/ui_kit/lists/useVisibleRange';
import { WaterfallItem } from '../cards/WaterfallItem';
import { usePostStore } from '../store/postStoreOf';
import { computedLayout } from './computedLayout';
import styles from './Waterfall.module.css';
import type { Tile, WaterfallLayout } from './WaterfallLayout';

export interface PostIdList {
  readonly items: readonly number[];
  /** Posts that a refresh has just added. They appear with an animation. */
  readonly newIds?: ReadonlySet<number>;
  /**
   * Keeps the visible posts in place when others are added above them, even if the list is scrolled to the
   * top.
   */
  readonly holdsAtTop?: boolean;
}

interface WaterfallProps {
  list: PostIdList;
  scroller: RefObject<HTMLElement | null>;
}

/** A virtualized list of posts in two columns. */
export const Waterfall = observer(function Waterfall({ list, scroller }: WaterfallProps) {
  const posts = usePostStore();
  const layout = useMemo(() => computedLayout(list, posts), [list, posts]).get();
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => openMenuOnLongPress(box.current!), []);
  // The range to render extends beyond the viewport by `OVERSCAN`, so that fast scrolling shows no gaps.
  const { top, bottom, updateRange } = useVisibleRange(scroller, box);
  const visibleTop = top + OVERSCAN;
  const visibleBottom = bottom - OVERSCAN;
  const { newIds, holdsAtTop = false } = list;
  useTileAnchor({ scroller, layout, visibleTop, updateRange, holdsAtTop });
  const isVisible = (tile: Tile) => tile.top < visibleBottom && tile.top + tile.height > visibleTop;
  const tiles = useGradualRendering(layout.tilesBetween(top, bottom), isVisible);
  return (
    <div ref={box} className={styles.waterfall} style={{ height: w(layout.height) }}>
      {tiles.map((tile) => (
        <WaterfallItem key={tile.id} tile={tile} isNew={newIds?.has(tile.id) ?? false} />
      ))}
    </div>
  );
});

/**
 * Returns the tiles to render in this frame: the visible ones, those that are already rendered, and one
 * more. A slow phone drops frames if two new tiles are rendered at once, so the others follow one per frame.
 */
function useGradualRendering(tiles: readonly Tile[], isVisible: (tile: Tile) => boolean): readonly Tile[] {
  const renderedIds = useRef<ReadonlySet<number>>(new Set());
  const [, renderAgain] = useReducer((count: number) => count + 1, 0);
  const isImmediate = (tile: Tile) => renderedIds.current.has(tile.id) || isVisible(tile);
  const nextTile = tiles.find((tile) => !isImmediate(tile));
  const rendered = tiles.filter((tile) => tile === nextTile || isImmediate(tile));
  useEffect(() => {
    renderedIds.current = new Set(rendered.map(({ id }) => id));
    if (rendered.length === tiles.length) return;
    const frame = requestAnimationFrame(renderAgain);
    return () => cancelAnimationFrame(frame);
  });
  return rendered;
}

interface TileAnchorOptions {
  scroller: RefObject<HTMLElement | null>;
  layout: WaterfallLayout;
  /** The top of the viewport within the waterfall, in units of 1/375 of the screen width. */
  visibleTop: number;
  updateRange: RefObject<() => void>;
  holdsAtTop: boolean;
}

/** Keeps the visible tiles in place on the screen when tiles above them are added, removed or resized. */
function useTileAnchor(options: TileAnchorOptions) {
  const { scroller, layout, visibleTop, updateRange, holdsAtTop } = options;
  const previousLayout = useRef(layout);
  useLayoutEffect(() => {
    // The first visible tile. `visibleTop` is rounded down to a multiple
    // of `STEP`, so the viewport can start up to one step further down.
    const [anchor] = previousLayout.current.tilesBetween(visibleTop, visibleTop + STEP + 1);
    previousLayout.current = layout;
    const movedAnchor = anchor && layout.tile(anchor.id);
    // Reading `scrollTop` forces a reflow, so return first if the visible tiles haven't moved.
    if (!movedAnchor || movedAnchor.top === anchor.top || !scroller.current) return;
    // At the top of the list, new tiles push the visible ones down, unless the list forbids that.
    if (scroller.current.scrollTop === 0 && !holdsAtTop) return;
    scroller.current.scrollTop += (movedAnchor.top - anchor.top) * pixelsPerUnit(scroller.current);
    updateRange.current();
  }, [layout, scroller, visibleTop, updateRange, holdsAtTop]);
}

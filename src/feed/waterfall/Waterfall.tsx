import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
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
  /** Posts that a refresh has just added, and that appear with an animation. Only they may move visible posts. */
  readonly newIds?: ReadonlySet<number>;
}

interface WaterfallProps {
  list: PostIdList;
  scroller: RefObject<HTMLElement | null>;
}

/** A virtualized list of posts in two columns. */
export const Waterfall = observer(function Waterfall({ list, scroller }: WaterfallProps) {
  const posts = usePostStore();
  const [layout] = useState(() => computedLayout(list, posts));
  const current = layout.get();
  const start = useRef<HTMLDivElement>(null);
  useEffect(() => openMenuOnLongPress(start.current!), []);
  const { top, bottom, updateRange } = useVisibleRange(scroller, start);
  useTileAnchor(scroller, current, top + OVERSCAN, updateRange, list.newIds?.size === 0);
  const tiles = useGradualRendering(
    current.between(top, bottom),
    (tile) => tile.top < bottom - OVERSCAN && tile.top + tile.height > top + OVERSCAN,
  );
  return (
    <div ref={start} className={styles.waterfall} style={{ height: w(current.height) }}>
      {tiles.map((tile) => (
        <WaterfallItem key={tile.id} tile={tile} isNew={list.newIds?.has(tile.id) ?? false} />
      ))}
    </div>
  );
});

/**
 * Renders tiles outside the viewport one per frame, because a slow phone drops frames if two new tiles are
 * rendered at once. Visible tiles are rendered immediately.
 */
function useGradualRendering(tiles: readonly Tile[], isVisible: (tile: Tile) => boolean): readonly Tile[] {
  const renderedIds = useRef<ReadonlySet<number>>(new Set());
  const [, renderNext] = useReducer((count: number) => count + 1, 0);
  const next = tiles.find((tile) => !renderedIds.current.has(tile.id) && !isVisible(tile));
  const rendered = tiles.filter(
    (tile) => tile === next || renderedIds.current.has(tile.id) || isVisible(tile),
  );
  useEffect(() => {
    renderedIds.current = new Set(rendered.map(({ id }) => id));
    if (rendered.length === tiles.length) return;
    const frame = requestAnimationFrame(renderNext);
    return () => cancelAnimationFrame(frame);
  });
  return rendered;
}

/** Keeps the visible tiles in place on the screen when tiles above them are added, removed or resized. */
function useTileAnchor(
  scroller: RefObject<HTMLElement | null>,
  layout: WaterfallLayout,
  visibleTop: number,
  updateRange: RefObject<() => void>,
  holdsAtTop: boolean,
) {
  const previousLayout = useRef(layout);
  useLayoutEffect(() => {
    const [anchor] = previousLayout.current.between(visibleTop, visibleTop + STEP + 1);
    previousLayout.current = layout;
    const moved = anchor && layout.tile(anchor.id);
    // Return before reading `scrollTop`, which forces the browser to lay out the page: most changes are
    // further down.
    if (!moved || moved.top === anchor.top || !scroller.current) return;
    if (scroller.current.scrollTop === 0 && !holdsAtTop) return;
    scroller.current.scrollTop += (moved.top - anchor.top) * pixelsPerUnit(scroller.current);
    updateRange.current();
  }, [layout, scroller, visibleTop, updateRange, holdsAtTop]);
}

import { computed } from 'mobx';
import { observer } from 'mobx-react-lite';
import { memo, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { pixelsPerUnit, w } from '@/ui_kit/layout/units';
import { FeedItemEntrance } from '@/ui_kit/motion/FeedItemEntrance';
import { tileHeight } from '../cards/tileHeight';
import { WaterfallItem } from '../cards/WaterfallItem';
import { usePostStore } from '../store/postStoreOf';
import { AHEAD, useShownStretch } from './useShownStretch';
import styles from './Waterfall.module.css';
import { type Tile, WaterfallLayout } from './WaterfallLayout';

export interface WaterfallProps {
  list: {
    readonly ids: readonly number[];
    /** Those that have just come and move into their places. */
    readonly newIds?: ReadonlySet<number>;
  };
  scroller: RefObject<HTMLElement | null>;
}

/** Posts in two columns, of which only those in sight and near it are drawn. */
export const Waterfall = observer(function Waterfall({ list, scroller }: WaterfallProps) {
  const posts = usePostStore();
  const [layout] = useState(() => {
    const columnOf = new Map<number, number>();
    return computed(() => new WaterfallLayout(list.ids, (postId) => tileHeight(posts, postId), columnOf));
  });
  const current = layout.get();
  const { top, bottom } = useShownStretch(scroller);
  useSteadyPlace(scroller, current, top + AHEAD);
  return (
    <div className={styles.waterfall} style={{ height: w(current.height) }}>
      {current.between(top, bottom).map((tile) => (
        <TileView key={tile.id} {...tile} isNew={list.newIds?.has(tile.id) ?? false} />
      ))}
    </div>
  );
});

const TileView = memo(function TileView({ id, column, top, height, isNew }: Tile & { isNew: boolean }) {
  return (
    <div className={styles.tile} style={{ top: w(top), left: w(column * 185), height: w(height) }}>
      <FeedItemEntrance animate={isNew}>
        <WaterfallItem postId={id} />
      </FeedItemEntrance>
    </div>
  );
});

/** What the user looks at stays where it is when tiles come, go or grow above it. */
function useSteadyPlace(scroller: RefObject<HTMLElement | null>, layout: WaterfallLayout, place: number) {
  const last = useRef(layout);
  useLayoutEffect(() => {
    const [seen] = last.current.between(place, place + 1);
    last.current = layout;
    const now = seen && layout.tile(seen.id);
    // Asking the page where it stands costs a layout: most changes are below.
    if (!now || now.top === seen.top || !scroller.current?.scrollTop) return;
    scroller.current.scrollTop += (now.top - seen.top) * pixelsPerUnit(scroller.current);
  }, [layout, scroller, place]);
}

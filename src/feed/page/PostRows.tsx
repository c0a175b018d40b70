import { observer } from 'mobx-react-lite';
import { type RefObject, useRef } from 'react';
import { useListOffset } from '@/ui_kit/lists/useListOffset';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { PostCard } from '../cards/PostCard';
import type { WaterfallProps } from '../waterfall/Waterfall';
import { AdSlot } from './AdSlot';
import styles from './PostRows.module.css';

export interface PostRowsProps {
  list: WaterfallProps['list'];
  scroller: RefObject<HTMLElement | null>;
  withAds?: boolean;
  /** A second tap on a heart takes the like back here; elsewhere it opens the post. */
  takesLikesBack?: boolean;
  /** His posts need no button to follow him: the page has one. */
  followedAbove?: number;
  byDay?: boolean;
  /** Much else of the page scrolls above them. */
  isLow?: boolean;
}

/** A feed as a list of cards, of which only those in sight and near it are drawn. */
export const PostRows = observer(function PostRows(props: PostRowsProps) {
  const {
    list,
    scroller,
    withAds = false,
    takesLikesBack = false,
    followedAbove,
    byDay,
    isLow = false,
  } = props;
  const box = useRef<HTMLDivElement>(null);
  const start = useListOffset(box, isLow);
  const rows = useAds(list.items, withAds);
  return (
    <div ref={box} className={styles.rows} data-low={isLow}>
      <VirtualList rows={rows} scroller={scroller} offset={start} holdsAtTop={list.newIds?.size === 0}>
        {(row) =>
          typeof row === 'number' ? (
            <PostCard
              key={row}
              postId={row}
              keepsLikes={!takesLikesBack}
              followedAbove={followedAbove}
              byDay={byDay}
            />
          ) : (
            <AdSlot key={row} />
          )
        }
      </VirtualList>
    </div>
  );
});

const POSTS_PER_AD = 4;

/**
 * An ad follows every fourth post, counted from the one with which the list began: none moves under a reader's eyes when
 * new posts come on top.
 */
function useAds(ids: readonly number[], isOn: boolean): readonly (number | string)[] {
  const first = useRef(ids[0]);
  if (!isOn) return ids;
  if (!ids.includes(first.current!)) first.current = ids[0];
  const start = ids.indexOf(first.current!);
  return ids.flatMap((id, index) =>
    (index + 1 - start) % POSTS_PER_AD === 0 ? [id, `ad after ${id}`] : [id],
  );
}

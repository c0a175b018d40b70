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
  /** If false, tapping the heart of a liked post opens the post instead of removing the like. */
  canUnlike?: boolean;
  /** The user whose profile shows the list. */
  profileUserId?: number;
  /** The list shows the signed-in user's own posts. */
  isOwnList?: boolean;
  /** Other parts of the page are above the list in the same scroller. */
  hasContentAbove?: boolean;
}

/** A virtualized list of post cards. */
export const PostRows = observer(function PostRows(props: PostRowsProps) {
  const {
    list,
    scroller,
    withAds = false,
    canUnlike = false,
    profileUserId,
    isOwnList,
    hasContentAbove = false,
  } = props;
  const box = useRef<HTMLDivElement>(null);
  const offset = useListOffset(box, hasContentAbove);
  const rows = useRowsWithAds(list.items, withAds);
  return (
    <div ref={box} className={styles.rows} data-content-above={hasContentAbove}>
      <VirtualList rows={rows} scroller={scroller} offset={offset} holdsAtTop={list.newIds?.size === 0}>
        {(row) =>
          typeof row === 'number' ? (
            <PostCard
              key={row}
              postId={row}
              canUnlike={canUnlike}
              profileUserId={profileUserId}
              isOwnList={isOwnList}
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
 * Inserts an ad after every fourth post. Posts are counted from the one that was first when the list
 * appeared, so that ads keep their places when new posts are added on top.
 */
function useRowsWithAds(postIds: readonly number[], hasAds: boolean): readonly (number | string)[] {
  const countedFrom = useRef(postIds[0]);
  if (!hasAds) return postIds;
  if (!postIds.includes(countedFrom.current!)) countedFrom.current = postIds[0];
  const start = postIds.indexOf(countedFrom.current!);
  return postIds.flatMap((postId, index) =>
    (index + 1 - start) % POSTS_PER_AD === 0 ? [postId, `ad after ${postId}`] : [postId],
  );
}

import { observer } from 'mobx-react-lite';
import { type RefObject, useRef } from 'react';
import { useListOffset } from '@/ui_kit/lists/useListOffset';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { PostCard, type PostCardOptions } from '../cards/PostCard';
import type { PostIdList } from '../waterfall/Waterfall';
import { AdSlot } from './AdSlot';
import styles from './PostRows.module.css';

interface PostRowsProps {
  list: PostIdList;
  scroller: RefObject<HTMLElement | null>;
  cardOptions?: PostCardOptions;
  hasAds?: boolean;
  /** Whether the scroller contains other content above the list. */
  hasContentAbove?: boolean;
}

/** A virtualized list of post cards. */
export const PostRows = observer(function PostRows(props: PostRowsProps) {
  const { list, scroller, cardOptions, hasAds = false, hasContentAbove = false } = props;
  const box = useRef<HTMLDivElement>(null);
  const offset = useListOffset(box, hasContentAbove);
  const rows = useRowsWithAds(list.items, hasAds);
  return (
    <div ref={box} className={styles.rows} data-content-above={hasContentAbove}>
      <VirtualList rows={rows} scroller={scroller} offset={offset} holdsAtTop={list.holdsAtTop}>
        {(row) => (isAd(row) ? <AdSlot key={row} /> : <PostCard key={row} postId={row} {...cardOptions} />)}
      </VirtualList>
    </div>
  );
});

/** The id of a post, or the unique key of an ad. */
type Row = number | `ad after ${number}`;

const isAd = (row: Row) => typeof row === 'string';

const POSTS_PER_AD = 4;

/**
 * Inserts an ad after every fourth post. The count starts at the post that was first when the list appeared,
 * so that new posts at the top don't move the ads.
 */
function useRowsWithAds(postIds: readonly number[], hasAds: boolean): readonly Row[] {
  const countedFrom = useRef(postIds[0]);
  if (!hasAds) return postIds;
  if (!postIds.includes(countedFrom.current!)) countedFrom.current = postIds[0];
  const start = postIds.indexOf(countedFrom.current!);
  return postIds.flatMap((postId, index): Row[] => {
    const hasAdBelow = (index + 1 - start) % POSTS_PER_AD === 0;
    return hasAdBelow ? [postId, `ad after ${postId}`] : [postId];
  });
}

export const PostRowsSkeleton = () => <PostListSkeleton className={styles.skeleton} kind="post" count={8} />;

import { observer } from 'mobx-react-lite';
import { type RefObject, useLayoutEffect, useRef } from 'react';
import { Virtualizer } from 'virtua';
import { useListOffset } from '@/ui_kit/lists/useListOffset';
import { PostCard } from '../cards/PostCard';
import { AdSlot } from './AdSlot';
import styles from './PostRows.module.css';

interface PostRowsProps {
  list: { readonly ids: readonly number[] };
  scroller: RefObject<HTMLElement | null>;
  withAds?: boolean;
  /** His posts need no button to follow him: the page has one. */
  followedAbove?: number;
  byDay?: boolean;
  /** Much else of the page scrolls above them. */
  isLow?: boolean;
}

/** A feed as a list of cards, of which only those in sight and near it are drawn. */
export const PostRows = observer(function PostRows(props: PostRowsProps) {
  const { list, scroller, withAds = false, followedAbove, byDay, isLow = false } = props;
  const box = useRef<HTMLDivElement>(null);
  const start = useListOffset(box, scroller, isLow);
  const rows = withAds ? addAds(list.ids) : list.ids;
  const isScrolled = (scroller.current?.scrollTop ?? 0) > 0;
  const hasNewTop = useHasNewTop(rows);
  return (
    <div ref={box} className={styles.rows} data-low={isLow}>
      <Virtualizer data={rows} scrollRef={scroller} startMargin={start} shift={hasNewTop && isScrolled}>
        {(row) =>
          typeof row === 'number' ? (
            <PostCard key={row} postId={row} keepsLikes followedAbove={followedAbove} byDay={byDay} />
          ) : (
            <AdSlot key={row} />
          )
        }
      </Virtualizer>
    </div>
  );
});

const POSTS_PER_AD = 4;

/** An ad follows every fourth post. */
function addAds(ids: readonly number[]): (number | string)[] {
  return ids.flatMap((id, index) => ((index + 1) % POSTS_PER_AD === 0 ? [id, `ad after ${id}`] : [id]));
}

/** Whether rows have just come above those that were there. */
function useHasNewTop(rows: readonly unknown[]): boolean {
  const top = useRef(rows[0]);
  useLayoutEffect(() => {
    top.current = rows[0];
  });
  return rows[0] !== top.current && rows.includes(top.current);
}

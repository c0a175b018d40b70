/*
 * Shows the comments of a post as a virtual list with one row per thread, where a thread is a
 * comment followed by its replies. The outer component chooses between placeholders and threads
 * from the state of `comments.list`. The scroller wraps the list and the content above it, and
 * asks for further pages. Further replies are requested separately, by a button inside each
 * thread.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, type RefObject, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Spinner } from '@/ui_kit/buttons/Spinner';
import { Icon } from '@/ui_kit/images/Icon';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { useListOffset } from '@/ui_kit/lists/useListOffset';
import { useScrollScaling } from '@/ui_kit/lists/useScrollScaling';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { EmptyPlaceholder, FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import styles from './CommentList.module.css';
import { CommentListSkeleton } from './CommentListSkeleton';
import { CommentRow, type CommentsProps } from './CommentRow';
import type { CommentThread } from './CommentThread';

interface CommentListProps extends CommentsProps {
  scroller: RefObject<HTMLDivElement | null>;
}

/** The comments of a post with their replies. Must be rendered in a `CommentScroller`. */
export const CommentList = observer(function CommentList(props: CommentListProps) {
  const { list } = props.comments;
  if (list.empty) return <EmptyPlaceholder />;
  // Items win over a failed request: the failure and skeleton screens appear only while there is
  // nothing to show.
  if (!list.loaded && list.items.length === 0) {
    return list.failed ? <FailedPlaceholder onRetry={() => void list.refresh()} /> : <CommentListSkeleton />;
  }
  // The hooks live in a separate component because hooks can't follow the early returns above.
  return <ThreadList {...props} />;
});

const ThreadList = observer(function ThreadList({ scroller, comments, panel }: CommentListProps) {
  const box = useRef<HTMLDivElement>(null);
  const offset = useListOffset(box, true);
  const threads = comments.list.items;
  // A row scrolls to itself in an effect, which runs only if the row is mounted. A target at index
  // 30 is therefore passed as `[30]`, even if it is far outside the view.
  const target = comments.scrollTargetThread;
  return (
    <div ref={box}>
      <VirtualList
        rows={threads}
        scroller={scroller}
        offset={offset}
        keepMounted={target && [threads.indexOf(target)]}
      >
        {(thread) => <ThreadView key={thread.id} thread={thread} comments={comments} panel={panel} />}
      </VirtualList>
    </div>
  );
});

interface CommentScrollerProps extends Pick<CommentsProps, 'comments'> {
  ref: RefObject<HTMLDivElement | null>;
  /** The `CommentList` and the content above it. */
  children: ReactNode;
}

/** Scrolls the comments together with the post above them, and loads more comments near the end. */
export const CommentScroller = observer(function CommentScroller(props: CommentScrollerProps) {
  const { more, loadMore, loaded, empty, items } = props.comments.list;
  // When the screen's width changes, the virtual list of comments restores the scroll position. If there are
  // no comments, `useScrollScaling` does this.
  useScrollScaling(props.ref, items.length > 0 ? () => {} : undefined);
  // Until the list has loaded, further pages are allowed only if there are items, so the skeleton
  // and the failure screen request none.
  return (
    <RefreshListView
      ref={props.ref}
      list={{ more, loadMore }}
      canLoadMore={loaded ? !empty : items.length > 0}
      hasCompactFooter
    >
      {props.children}
    </RefreshListView>
  );
});

const ThreadView = observer(function ThreadView(props: CommentsProps & { thread: CommentThread }) {
  const { thread, ...rest } = props;
  return (
    <section className={styles.thread}>
      <CommentRow comment={thread.comment} {...rest} />
      {thread.replies.map((reply) => (
        <CommentRow key={reply.id} comment={reply} isReply {...rest} />
      ))}
      <MoreReplies thread={thread} />
    </section>
  );
});

const MoreReplies = observer(function MoreReplies({ thread }: { thread: CommentThread }) {
  // The spinner replaces the button during a request. After a failure the thread keeps its cursor,
  // so the button returns and requests the same page.
  if (thread.isLoading) {
    return (
      <div className={styles.loading}>
        <Spinner />
      </div>
    );
  }
  if (!thread.hasMore) return null;
  return (
    <Pressable className={styles.more} onClick={() => void thread.loadMore()}>
      {t('showMoreReplies')}
      <Icon name="assets/images/button_down_14.svg" width={12} />
    </Pressable>
  );
});

import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Spinner } from '@/ui_kit/buttons/Spinner';
import { Icon } from '@/ui_kit/images/Icon';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholder, FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import styles from './CommentList.module.css';
import { CommentListSkeleton } from './CommentListSkeleton';
import { CommentRow, type CommentsProps } from './CommentRow';
import type { CommentThread } from './CommentThread';

/** The comments with their replies, as rows of the page that scrolls. */
export const CommentList = observer(function CommentList(props: CommentsProps) {
  const { list } = props.comments;
  if (list.empty) return <EmptyPlaceholder />;
  if (!list.loaded && list.items.length === 0) {
    return list.failed ? <FailedPlaceholder onRetry={() => void list.refresh()} /> : <CommentListSkeleton />;
  }
  return list.items.map((thread) => <ThreadView key={thread.id} thread={thread} {...props} />);
});

interface CommentScrollerProps extends Pick<CommentsProps, 'comments'> {
  /** They stand in it below whatever else scrolls with them. */
  children: ReactNode;
}

/** Brings more comments when its end is near. */
export const CommentScroller = observer(function CommentScroller(props: CommentScrollerProps) {
  const { more, loadMore, loaded, empty, items } = props.comments.list;
  return (
    <RefreshListView list={{ more, loadMore }} loads={loaded ? !empty : items.length > 0} lowFooter>
      {props.children}
    </RefreshListView>
  );
});

const ThreadView = observer(function ThreadView(props: CommentsProps & { thread: CommentThread }) {
  const { thread, ...rest } = props;
  const { comments } = props;
  return (
    <section className={styles.thread}>
      <CommentRow comment={comments.comment(thread)} {...rest} />
      {comments.repliesOf(thread).map((reply) => (
        <CommentRow key={reply.id} comment={reply} isReply {...rest} />
      ))}
      {thread.loading ? (
        <div className={styles.loading}>
          <Spinner />
        </div>
      ) : (
        thread.hasMore && (
          <Pressable className={styles.more} onClick={() => void thread.loadMore()}>
            {t('showMoreReplies')}
            <Icon name="assets/images/button_down_14.svg" width={12} />
          </Pressable>
        )
      )}
    </section>
  );
});

import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { BusyRing } from '@/ui_kit/buttons/BusyRing';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { EmptyPlaceholder, FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import styles from './CommentList.module.css';
import { CommentListSkeleton } from './CommentListSkeleton';
import { CommentRow, type CommentsProps } from './CommentRow';
import type { CommentThread } from './CommentThread';

/** The comments with their replies, as rows of the page that scrolls. */
export const CommentList = observer(function CommentList(props: CommentsProps) {
  const { comments } = props;
  if (comments.empty) return <EmptyPlaceholder />;
  if (!comments.loaded && comments.threads.length === 0) {
    return comments.failed ? (
      <FailedPlaceholder onRetry={() => void comments.refresh()} />
    ) : (
      <CommentListSkeleton />
    );
  }
  return comments.threads.map((thread) => <ThreadView key={thread.comment.id} thread={thread} {...props} />);
});

const ThreadView = observer(function ThreadView(props: CommentsProps & { thread: CommentThread }) {
  const { thread, ...rest } = props;
  return (
    <section className={styles.thread}>
      <CommentRow comment={thread.comment} {...rest} />
      {props.comments.repliesOf(thread).map((reply) => (
        <CommentRow key={reply.id} comment={reply} isReply {...rest} />
      ))}
      {thread.loading ? (
        <div className={styles.loading}>
          <BusyRing />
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

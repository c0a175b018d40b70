/*
 * Draws the row of buttons below a post and connects them to their actions. Sharing is started
 * here and the menu button works by itself, while opening and liking go through callbacks, so that
 * the surrounding card decides what they do. The numbers and the like state are read from
 * `entry.post` on each render.
 */
import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { t } from '@/app/texts/texts';
import { usePeople } from '@/people/People';
import { formatCount } from '@/ui_kit/text/formatCount';
import type { PostEntry } from '../store/PostStore';
import { canComment } from '../store/permissions';
import { sharePost } from '../store/postNavigation';
import { CountButton } from './CountButton';
import { LikeButton } from './LikeButton';
import { MoreButton } from './MoreButton';
import styles from './PostCard.module.css';

interface PostActionsProps {
  entry: PostEntry;
  onOpen: () => void;
  /**
   * Receives the click event, because `PostCard` passes it on to the heart animation.
   */
  onLike: (event: MouseEvent) => void;
}

/** The buttons below a post: forward, comment, like, and a menu. */
export const PostActions = observer(function PostActions({ entry, onOpen, onLike }: PostActionsProps) {
  const people = usePeople();
  const { postId, authorId, forwardCount, commentCount, likeCount, like } = entry.post;
  // The author is looked up at the time of the tap, so the check uses the current state and not
  // that of the last render. If `canComment` returns false, the post isn't opened.
  const openIfCommentsAllowed = () => {
    if (canComment(entry.post, people.get(authorId))) onOpen();
  };
  return (
    <footer className={styles.actions}>
      <CountButton
        className={styles.action}
        isSmall
        icon="share"
        name={t('forward')}
        count={forwardCount}
        onClick={() => sharePost(postId)}
      />
      <CountButton
        className={styles.action}
        isSmall
        icon="comment"
        name={t('comment')}
        count={commentCount}
        onClick={openIfCommentsAllowed}
      />
      <LikeButton
        className={styles.action}
        isSmall
        isLiked={like}
        count={likeCount}
        iconSize={18}
        onClick={onLike}
      >
        {likeCount ? formatCount(likeCount) : t('like')}
      </LikeButton>
      <MoreButton className={styles.more} entry={entry} />
    </footer>
  );
});

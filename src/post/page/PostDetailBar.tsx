/*
 * Draws the user's own avatar, a comment hint, a like button and a comment button for the post of
 * the page controller. Likes leave through the `onLike` callback, while the hint and the comment
 * button both work with the controller's comment panel. The bar observes the stores it reads, so
 * new counts or a changed restriction of the panel show up without new props.
 */
import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { LikeButton } from '@/feed/cards/LikeButton';
import { labelWithCount } from '@/feed/cards/labelWithCount';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { formatCount } from '@/ui_kit/text/formatCount';
import { CommentHint } from '../writing/CommentHint';
import styles from './PostDetailBar.module.css';
import type { PostDetailController } from './PostDetailController';

interface PostDetailBarProps {
  page: PostDetailController;
  onLike: (event: MouseEvent) => void;
}

/** The bottom bar of a post's page, with buttons to comment on the post and to like it. */
export const PostDetailBar = observer(function PostDetailBar({ page, onLike }: PostDetailBarProps) {
  const { profile } = useServices().currentUser;
  const { panel } = page;
  // `page.post` is undefined until the post is loaded, and then the defaults apply: not liked,
  // with zero counts. Since 0 is falsy, the buttons below show a word instead of the number 0.
  const { like = false, likeCount = 0, commentCount = 0 } = page.post ?? {};
  return (
    <footer className={styles.bar} data-testid="bottom">
      <UserAvatar avatar={profile.avatar} userId={profile.userId} size={32} />
      <CommentHint className={styles.hint} panel={panel} />
      <LikeButton className={styles.action} isLiked={like} count={likeCount} iconSize={20} onClick={onLike}>
        {likeCount ? formatCount(likeCount) : t('likeButton')}
      </LikeButton>
      <Pressable
        className={styles.action}
        label={labelWithCount(t('comment'), commentCount)}
        aria-disabled={panel.restriction !== undefined}
        onClick={() => void panel.open()}
      >
        <Icon name="assets/images/icon_comment_18.svg" width={20} />
        {commentCount ? formatCount(commentCount) : t('comment')}
      </Pressable>
    </footer>
  );
});

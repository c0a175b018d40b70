import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable, type PressableProps } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { formatCount } from '@/ui_kit/text/formatCount';
import { openPostMoreSheet } from '../more/openPostMoreSheet';
import type { PostEntry } from '../store/PostStore';
import { checkCommentPermission } from '../store/permissions';
import { sharePost } from '../store/postHelpers';
import { usePostStore } from '../store/postStoreOf';
import { LikeButton } from './LikeButton';
import styles from './PostCard.module.css';

interface PostActionsProps {
  entry: PostEntry;
  onOpen: () => void;
  onLike: (event: MouseEvent) => void;
}

/** Forward, comment, like, and more. */
export const PostActions = observer(function PostActions({ entry, onOpen, onLike }: PostActionsProps) {
  const posts = usePostStore();
  const { postId, authorId, forwardCount, commentCount, likeCount, like } = entry.post;
  const comment = () => {
    if (checkCommentPermission(entry.post, posts.relationTo(authorId)) === 'ok') onOpen();
  };
  return (
    <footer className={styles.actions}>
      <Action icon="share" onClick={() => sharePost(posts, postId)}>
        {forwardCount || t('text00191')}
      </Action>
      <Action icon="comment" onClick={comment}>
        {commentCount || t('text00137')}
      </Action>
      <LikeButton className={styles.action} like={like} size={18} onClick={onLike}>
        {likeCount ? formatCount(likeCount) : t('text00190')}
      </LikeButton>
      <Pressable className={styles.more} label={t('text00849')} onClick={() => openPostMoreSheet(entry)}>
        <Icon name="assets/images/icon_more_18.png" width={18} />
      </Pressable>
    </footer>
  );
});

function Action({ icon, children, ...rest }: PressableProps & { icon: string }) {
  return (
    <Pressable className={styles.action} {...rest}>
      <Icon name={`assets/images/icon_${icon}_18.png`} width={18} />
      {children}
    </Pressable>
  );
}

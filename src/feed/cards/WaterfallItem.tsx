import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { t } from '@/app/texts/texts';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { formatCount } from '@/ui_kit/text/formatCount';
import type { PostEntry } from '../store/PostStore';
import { checkCommentPermission, checkPostVisibility } from '../store/permissions';
import { openPostPage } from '../store/postHelpers';
import { usePostStore } from '../store/postStoreOf';
import { AuthorAvatar, AuthorName } from './Author';
import { LikeButton } from './LikeButton';
import { coverOf } from './postCover';
import { useLikeBursts } from './useLikeBursts';
import { WaterfallCover } from './WaterfallCover';
import styles from './WaterfallItem.module.css';

/** One post as a tile of a waterfall. A tap opens it, holding it likes it. */
export const WaterfallItem = observer(function WaterfallItem({ postId }: { postId: number }) {
  const posts = usePostStore();
  const { hearts, burst } = useLikeBursts();
  const entry = posts.entry(postId);
  if (!entry) return null;
  const { post } = entry;
  const relation = posts.relationTo(post.authorId);
  if (checkPostVisibility(post, relation) !== 'ok') return null;

  const open = () => {
    if (checkCommentPermission(post, relation) === 'ok') openPostPage(post.postId, post.type);
  };
  const setLike = (event: MouseEvent, like: boolean) => {
    if (like === post.like) return;
    if (like) burst(event);
    posts.like(post.postId, like);
  };
  const hold = (event: MouseEvent) => {
    event.preventDefault();
    setLike(event, true);
  };
  return (
    <article className={styles.tile} data-card data-testid={`fall_post_${postId}`}>
      <button
        type="button"
        className={styles.open}
        aria-label={post.content || t('text00022')}
        onClick={open}
        onContextMenu={hold}
      />
      <WaterfallCover post={post} />
      <div className={styles.panel}>
        {(relation.isFollowing || entry.forward) && (
          <Notes entry={entry} isFollowing={relation.isFollowing} />
        )}
        {post.content && coverOf(post) && <p className={styles.text}>{post.content}</p>}
        <div className={styles.line}>
          <AuthorAvatar userId={post.authorId} size={16} />
          <AuthorName className={styles.name} userId={post.authorId} badgeHeight={11} maxWidth={95} />
          <LikeButton
            className={styles.like}
            like={post.like}
            count={post.like ? post.likeCount : 0}
            size={16}
            onClick={(event) => setLike(event, !post.like)}
          >
            {post.like && <span className={styles.count}>{formatCount(post.likeCount)}</span>}
          </LikeButton>
        </div>
      </div>
      {hearts}
    </article>
  );
});

/** Why the post is here: its author is followed, or somebody forwarded it. */
const Notes = observer(function Notes(props: { entry: PostEntry; isFollowing: boolean }) {
  const { forward } = props.entry;
  return (
    <>
      {props.isFollowing && (
        <div className={styles.followed}>
          <AppImage source="svg" path="assets/svgs/post_ur_attention.svg" width={11} />
          {t('text00969')}
        </div>
      )}
      {forward && (
        <div className={styles.line}>
          <Icon name="assets/images/post_forward_15.png" width={15} />
          <AuthorAvatar userId={forward.forwarderId} size={16} />
          <AuthorName className={styles.name} userId={forward.forwarderId} badgeHeight={11} maxWidth={90} />
          {t('text00138')}
        </div>
      )}
    </>
  );
});

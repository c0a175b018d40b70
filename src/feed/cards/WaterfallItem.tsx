import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { w } from '@/ui_kit/layout/units';
import { FeedItemEntrance } from '@/ui_kit/motion/FeedItemEntrance';
import { keepSignWithWord } from '@/ui_kit/richtext/keepSignWithWord';
import { formatCount } from '@/ui_kit/text/formatCount';
import { openPostPage } from '../store/postNavigation';
import { usePostStore } from '../store/postStoreOf';
import { AuthorAvatar, AuthorName } from './Author';
import { labelWithCount } from './labelWithCount';
import { coverOf } from './postCover';
import { useLikeBursts } from './useLikeBursts';
import { WaterfallCover } from './WaterfallCover';
import styles from './WaterfallItem.module.css';

export interface WaterfallItemProps {
  id: number;
  column: number;
  /** In design units, from the top of the waterfall. */
  top: number;
  /** In design units. */
  height: number;
  /** The post was added by a refresh just now. Its tile appears with an animation. */
  isNew: boolean;
}

/**
 * A post as a tile of the waterfall. A tap opens the post, a long press likes it. Scrolling renders dozens of
 * tiles, so keep the number of elements and components low.
 */
export const WaterfallItem = observer(function WaterfallItem(props: WaterfallItemProps) {
  const { id, column, top, height, isNew } = props;
  const posts = usePostStore();
  const { hearts, burst } = useLikeBursts();
  const entry = posts.entry(id);
  if (!entry) return null;
  const { post, forward } = entry;
  const { content, like, likeCount } = post;
  const { isSelf, isFollowing } = posts.people.get(post.authorId);
  const cover = coverOf(post, isSelf);
  if (posts.visibility(id) !== 'ok') return null;

  const setLike = (event: MouseEvent, isLiked: boolean) => {
    if (isLiked === like) return;
    if (isLiked) burst(event);
    posts.like(post.postId, isLiked);
  };
  const likeOnLongPress = (event: MouseEvent) => {
    event.preventDefault();
    // A click with the right mouse button fires the same event, but isn't a long press.
    if ((event.nativeEvent as PointerEvent).pointerType !== 'mouse') setLike(event, true);
  };
  return (
    <FeedItemEntrance
      className={styles.tile}
      style={{ top: w(top), height: w(height) }}
      animate={isNew}
      data-card
      data-bursting={hearts.length > 0}
      data-column={column}
      data-testid={`fall_post_${id}`}
    >
      <button
        type="button"
        className={styles.open}
        aria-label={content || t('posts')}
        onClick={() => openPostPage(post.postId, post.type)}
        onContextMenu={likeOnLongPress}
      />
      <WaterfallCover post={post} cover={cover} />
      {isFollowing && <p className={styles.followed}>{t('followedByYou')}</p>}
      {forward && (
        <div className={styles.forward}>
          <AuthorAvatar userId={forward.forwarderId} size={16} />
          <AuthorName className={styles.name} userId={forward.forwarderId} badgeHeight={11} maxWidth={90} />
          {t('forwarded')}
        </div>
      )}
      {content && cover && <bdi className={styles.text}>{keepSignWithWord(content)}</bdi>}
      <div className={styles.footer}>
        <AuthorAvatar userId={post.authorId} size={16} />
        <AuthorName className={styles.name} userId={post.authorId} badgeHeight={11} maxWidth={95} />
        <Pressable
          className={styles.like}
          isSmall
          label={labelWithCount(t('like'), like ? likeCount : 0)}
          aria-pressed={like}
          onClick={(event) => setLike(event, !like)}
        >
          {like && formatCount(likeCount)}
        </Pressable>
      </div>
      {hearts}
    </FeedItemEntrance>
  );
});

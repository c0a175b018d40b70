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
import type { Tile } from '../waterfall/WaterfallLayout';
import { AuthorAvatar, AuthorName } from './Author';
import { labelWithCount } from './labelWithCount';
import { coverOf } from './postCover';
import { useLikeBursts } from './useLikeBursts';
import { WaterfallCover } from './WaterfallCover';
import styles from './WaterfallItem.module.css';

interface WaterfallItemProps {
  tile: Tile;
  /** Whether a refresh has just added the post. The tile then appears with an animation. */
  isNew: boolean;
}

const nameProps = { className: styles.name, badgeHeight: 11, showsVerified: true };

/**
 * A post as a tile of the waterfall (a grid with two columns). A tap opens the post, and a long press likes
 * it.
 *
 * Scrolling renders dozens of tiles, so keep the number of elements and components low.
 */
export const WaterfallItem = observer(function WaterfallItem({ tile, isNew }: WaterfallItemProps) {
  const { id, column, top, height } = tile;
  const posts = usePostStore();
  const { hearts, burst } = useLikeBursts();
  const entry = posts.entry(id);
  if (!entry || posts.visibility(id) !== 'ok') return null;
  const { post, forward } = entry;
  const { content, like, likeCount } = post;
  const { isSelf, isFollowing } = posts.people.get(post.authorId);
  const picture = coverOf(post, isSelf);

  const setLike = (event: MouseEvent, isLiked: boolean) => {
    if (isLiked === like) return;
    if (isLiked) burst(event);
    posts.like(post.postId, isLiked);
  };
  const onContextMenu = (event: MouseEvent) => {
    event.preventDefault();
    // The browser fires this event for a long press, and also for a click with the right mouse button.
    const isLongPress = (event.nativeEvent as PointerEvent).pointerType !== 'mouse';
    if (isLongPress) setLike(event, true);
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
        onContextMenu={onContextMenu}
      />
      <WaterfallCover post={post} picture={picture} />
      {isFollowing && <p className={styles.followed}>{t('followedByYou')}</p>}
      {forward && (
        <div className={styles.forward}>
          <AuthorAvatar userId={forward.forwarderId} size={16} />
          <AuthorName {...nameProps} userId={forward.forwarderId} maxWidth={90} />
          {t('forwarded')}
        </div>
      )}
      {/* Without a picture, the cover already shows the text. */}
      {content && picture && <bdi className={styles.text}>{keepSignWithWord(content)}</bdi>}
      <div className={styles.footer}>
        <AuthorAvatar userId={post.authorId} size={16} />
        <AuthorName {...nameProps} userId={post.authorId} maxWidth={95} />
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

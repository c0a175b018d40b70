import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { w } from '@/ui_kit/layout/units';
import { FeedItemEntrance } from '@/ui_kit/motion/FeedItemEntrance';
import { keepSignWithWord } from '@/ui_kit/richtext/keepSignWithWord';
import { formatCount } from '@/ui_kit/text/formatCount';
import { openPostPage } from '../store/postHelpers';
import { usePostStore } from '../store/postStoreOf';
import { AuthorAvatar, AuthorName } from './Author';
import { nameWithCount } from './nameWithCount';
import { coverOf } from './postCover';
import { useLikeBursts } from './useLikeBursts';
import { WaterfallCover } from './WaterfallCover';
import styles from './WaterfallItem.module.css';

export interface WaterfallItemProps {
  id: number;
  /** Its place in the waterfall, in design units. */
  column: number;
  top: number;
  height: number;
  /** The post has just come with a refresh. */
  isNew: boolean;
}

/**
 * One post as a tile of a waterfall. A tap opens it, holding it likes it. Tiles come by the dozen while a finger
 * scrolls: each element and component less is seen at once.
 */
export const WaterfallItem = observer(function WaterfallItem(props: WaterfallItemProps) {
  const { id, column, top, height, isNew } = props;
  const posts = usePostStore();
  const { hearts, burst } = useLikeBursts();
  const entry = posts.entry(id);
  if (!entry) return null;
  const { post, forward } = entry;
  const { content, like, likeCount } = post;
  const relation = posts.people.get(post.authorId);
  const cover = coverOf(post, relation.isSelf);
  if (posts.visibility(id) !== 'ok') return null;

  const setLike = (event: MouseEvent, wanted: boolean) => {
    if (wanted === like) return;
    if (wanted) burst(event);
    posts.like(post.postId, wanted);
  };
  const hold = (event: MouseEvent) => {
    event.preventDefault();
    // A mouse asks for a menu with its other button, and so does a key.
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
        onContextMenu={hold}
      />
      <WaterfallCover post={post} cover={cover} />
      {relation.isFollowing && <p className={styles.followed}>{t('followedByYou')}</p>}
      {forward && (
        <div className={styles.forward}>
          <AuthorAvatar userId={forward.forwarderId} size={16} />
          <AuthorName className={styles.name} userId={forward.forwarderId} badgeHeight={11} maxWidth={90} />
          {t('forwarded')}
        </div>
      )}
      {content && cover && <bdi className={styles.text}>{keepSignWithWord(content)}</bdi>}
      <div className={styles.line}>
        <AuthorAvatar userId={post.authorId} size={16} />
        <AuthorName className={styles.name} userId={post.authorId} badgeHeight={11} maxWidth={95} />
        <Pressable
          className={styles.like}
          isSmall
          label={nameWithCount(t('like'), like ? likeCount : 0)}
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

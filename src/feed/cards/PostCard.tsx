import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { parseAgeMs } from '@/app/serverTimeLabels';
import { t } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { usePeople } from '@/people/People';
import { Icon } from '@/ui_kit/images/Icon';
import type { Forward, Post } from '../store/Post';
import { openPostPage } from '../store/postNavigation';
import { usePostStore } from '../store/postStoreOf';
import { AuthorAvatar, AuthorName } from './Author';
import { MoreButton } from './MoreButton';
import { PostActions } from './PostActions';
import { PostBody } from './PostBody';
import styles from './PostCard.module.css';
import { PostHead } from './PostHead';
import { useLikeBursts } from './useLikeBursts';

export interface PostCardOptions {
  /** Whether tapping the heart of a liked post removes the like. By default, the tap opens the post. */
  canUnlike?: boolean;
  /** The user on whose profile the list is shown, if any. */
  profileUserId?: number;
  /**
   * Whether the list shows the signed-in user's own posts. In this list, the cards show the date instead of
   * the author.
   */
  isOwnList?: boolean;
}

/** A post in a list. Forwarded posts have an additional header. */
export const PostCard = observer(function PostCard(props: PostCardOptions & { postId: number }) {
  const { postId, canUnlike = false, profileUserId, isOwnList = false } = props;
  const posts = usePostStore();
  const { hearts, burst } = useLikeBursts();
  const entry = posts.entry(postId);
  if (!entry) return null;
  const { post, forward } = entry;
  const visibility = posts.visibility(postId);
  const releaseTime = relativeTimeText((forward ?? post).releasedAt);
  const open = () => openPostPage(post.postId, post.type);
  const onLike = (event: MouseEvent) => {
    if (post.like && !canUnlike) return open();
    if (!post.like) burst(event);
    posts.like(post.postId, !post.like);
  };
  return (
    <article className={styles.card} data-card data-testid={`list_post_${postId}`}>
      <button type="button" className={styles.open} aria-label={post.content || t('posts')} onClick={open} />
      <div className={styles.content}>
        {forward && (
          <ForwardHeader
            post={post}
            forward={forward}
            namesAuthor={isOwnList}
            isPostHidden={visibility !== 'ok'}
          />
        )}
        <div className={styles.post} data-own-list={isOwnList}>
          {isOwnList ? (
            <PostDate releaseTime={releaseTime} />
          ) : (
            <AuthorAvatar userId={post.authorId} size={35} showsVerified />
          )}
          <div className={styles.column}>
            {!isOwnList && (
              <PostHead
                post={post}
                releaseTime={releaseTime}
                isOnAuthorProfile={post.authorId === profileUserId}
              />
            )}
            {visibility === 'ok' ? (
              <PostBody post={post} />
            ) : (
              <p className={styles.hidden}>{t(visibility)}</p>
            )}
            <PostActions entry={entry} onOpen={open} onLike={onLike} />
          </div>
        </div>
      </div>
      {hearts}
    </article>
  );
});

/** The date of the user's own post, in a narrow column beside the post. */
function PostDate({ releaseTime }: { releaseTime: string }) {
  const isRelative = parseAgeMs(releaseTime) !== undefined;
  // Each format of the label matches only one of these patterns. The year moves to a second line.
  const text = releaseTime
    .replace(/^(\d{4})-(\d+-\d+).*/, '$2\n$1') // "2025-05-20 18:30:00" becomes "05-20\n2025"
    .replace(/ (\d{4})$/, '\n$1') // "20 May 2025" becomes "20 May\n2025"
    .replace(/ ago$|^Just /, ''); // "3 min ago" becomes "3 min", and "Just Now" becomes "Now"
  return (
    <time className={styles.day} data-small={isRelative}>
      {text}
    </time>
  );
}

interface ForwardHeaderProps {
  post: Post;
  forward: Forward;
  /** Shows whose post was forwarded ("Forwarded Ann") instead of who forwarded it ("Ann Forwarded"). */
  namesAuthor: boolean;
  isPostHidden: boolean;
}

const ForwardHeader = observer(function ForwardHeader(props: ForwardHeaderProps) {
  const { post, forward, namesAuthor, isPostHidden } = props;
  const { forwarderId } = forward;
  const { isSelf: isOwnForward } = usePeople().get(forwarderId);
  const userId = namesAuthor ? post.authorId : forwarderId;
  // If the original post is hidden, the user will probably want to delete the forward. The menu offers that.
  const hasMenu = isPostHidden && isOwnForward;
  return (
    <div className={styles.forward}>
      <Icon name="assets/images/post_forward_15.svg" width={15} />
      {namesAuthor && t('forwarded')}
      <AuthorAvatar userId={userId} size={19} showsVerified />
      <AuthorName className={styles.forwarder} userId={userId} badgeHeight={11} maxWidth={160} />
      {!namesAuthor && t('forwarded')}
      {hasMenu && <MoreButton className={styles.forwardMore} entry={{ post, forward }} />}
    </div>
  );
});

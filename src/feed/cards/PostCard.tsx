import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { parseAgeMs, relativeTimeText } from '@/app/timeLabels';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { openPostMoreSheet } from '../more/openPostMoreSheet';
import type { PostEntry } from '../store/PostStore';
import { openPostPage } from '../store/postNavigation';
import { usePostStore } from '../store/postStoreOf';
import { AuthorAvatar, AuthorName } from './Author';
import { PostActions } from './PostActions';
import { PostBody } from './PostBody';
import styles from './PostCard.module.css';
import { PostHead } from './PostHead';
import { useLikeBursts } from './useLikeBursts';

export interface PostCardProps {
  postId: number;
  /** If false, tapping the heart of a liked post opens the post instead of removing the like. */
  canUnlike: boolean;
  /**
   * The user whose profile shows the list. Their posts have no follow button, because the profile has one.
   */
  profileUserId?: number;
  /** The list shows the signed-in user's own posts. They show their time in place of the author. */
  isOwnList?: boolean;
}

/** A post in a list. */
export const PostCard = observer(function PostCard(props: PostCardProps) {
  const { postId, canUnlike, profileUserId, isOwnList = false } = props;
  const posts = usePostStore();
  const { hearts, burst } = useLikeBursts();
  const entry = posts.entry(postId);
  if (!entry) return null;
  const { post, forward } = entry;
  const visibility = posts.visibility(postId);
  const releaseTime = relativeTimeText((forward ?? post).releasedAt);
  const open = () => openPostPage(post.postId, post.type);
  return (
    <article className={styles.card} data-card data-testid={`list_post_${postId}`}>
      <button type="button" className={styles.open} aria-label={post.content || t('posts')} onClick={open} />
      <div className={styles.content}>
        {forward && (
          <ForwardHeader entry={entry} namesAuthor={isOwnList} isPostHidden={visibility !== 'ok'} />
        )}
        <div className={styles.post} data-own-list={isOwnList}>
          {isOwnList ? (
            <time className={styles.day} data-small={parseAgeMs(releaseTime) !== undefined}>
              {shortenDate(releaseTime)}
            </time>
          ) : (
            <AuthorAvatar userId={post.authorId} size={35} showsVerified />
          )}
          <div className={styles.column}>
            {!isOwnList && (
              <PostHead post={post} releaseTime={releaseTime} canFollow={post.authorId !== profileUserId} />
            )}
            {visibility === 'ok' ? (
              <PostBody post={post} />
            ) : (
              <p className={styles.hidden}>{t(visibility)}</p>
            )}
            <PostActions
              entry={entry}
              onOpen={open}
              onLike={(event) => {
                if (post.like && !canUnlike) return open();
                if (!post.like) burst(event);
                posts.like(post.postId, !post.like);
              }}
            />
          </div>
        </div>
      </div>
      {hearts}
    </article>
  );
});

/**
 * Fits a date into the narrow date column: the year goes on a second line, and "3 min ago" becomes "3 min".
 */
const shortenDate = (time: string) =>
  time
    .replace(/^(\d{4})-(\d+-\d+).*/, '$2 $1')
    .replace(/ (\d{4})$/, '\n$1')
    .replace(/ ago$/, '');

interface ForwardHeaderProps {
  entry: PostEntry;
  /**
   * Names the post's author instead of the user who forwarded it: "Forwarded Ann" instead of "Ann Forwarded".
   */
  namesAuthor: boolean;
  isPostHidden: boolean;
}

const ForwardHeader = observer(function ForwardHeader(props: ForwardHeaderProps) {
  const { entry, namesAuthor, isPostHidden } = props;
  const posts = usePostStore();
  const { forwarderId } = entry.forward!;
  const userId = namesAuthor ? entry.post.authorId : forwarderId;
  // If the forwarded post is hidden, this is the only menu with which users can delete their forward.
  const hasMoreButton = isPostHidden && posts.people.get(forwarderId).isSelf;
  return (
    <div className={styles.forward}>
      <Icon name="assets/images/post_forward_15.svg" width={15} />
      {namesAuthor && t('forwarded')}
      <AuthorAvatar userId={userId} size={19} showsVerified />
      <AuthorName
        className={styles.forwarder}
        userId={userId}
        badgeHeight={11}
        maxWidth={160}
        showsVerified={false}
      />
      {!namesAuthor && t('forwarded')}
      {hasMoreButton && (
        <Pressable className={styles.forwardMore} label={t('more')} onClick={() => openPostMoreSheet(entry)}>
          <Icon name="assets/images/icon_more_18.svg" width={18} />
        </Pressable>
      )}
    </div>
  );
});

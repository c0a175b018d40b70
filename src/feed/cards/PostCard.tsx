import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { parseAgeMs, relativeTimeText } from '@/app/timeLabels';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { openPostMoreSheet } from '../more/openPostMoreSheet';
import type { PostEntry } from '../store/PostStore';
import { openPostPage } from '../store/postHelpers';
import { usePostStore } from '../store/postStoreOf';
import { AuthorAvatar, AuthorName } from './Author';
import { PostActions } from './PostActions';
import { PostBody } from './PostBody';
import styles from './PostCard.module.css';
import { PostHead } from './PostHead';
import { useLikeBursts } from './useLikeBursts';

export interface PostCardProps {
  postId: number;
  /** Whether a tap on a given like opens the post's page, where it can be removed, instead of removing it here. */
  keepsLikes?: boolean;
  /** The user whom the page itself offers to follow. Their posts show no Follow button. */
  followedAbove?: number;
  /** On the user's own page, the date replaces the author. */
  byDay?: boolean;
}

export const PostCard = observer(function PostCard(props: PostCardProps) {
  const { postId, keepsLikes = false, followedAbove, byDay = false } = props;
  const posts = usePostStore();
  const { hearts, burst } = useLikeBursts();
  const entry = posts.entry(postId);
  if (!entry) return null;
  const { post, forward } = entry;
  const verdict = posts.visibility(postId);
  const releaseTime = relativeTimeText((forward ?? post).releasedAt);
  const open = () => openPostPage(post.postId, post.type);
  return (
    <article className={styles.card} data-card data-testid={`list_post_${postId}`}>
      <button type="button" className={styles.open} aria-label={post.content || t('posts')} onClick={open} />
      <div className={styles.face}>
        {forward && <ForwardLine entry={entry} namesAuthor={byDay} isHidden={verdict !== 'ok'} />}
        <div className={styles.post} data-by-day={byDay}>
          {byDay ? (
            <time className={styles.day} data-small={parseAgeMs(releaseTime) !== undefined}>
              {shortenDate(releaseTime)}
            </time>
          ) : (
            <AuthorAvatar userId={post.authorId} size={35} sealed />
          )}
          <div className={styles.column}>
            {!byDay && (
              <PostHead post={post} releaseTime={releaseTime} mayFollow={post.authorId !== followedAbove} />
            )}
            {verdict === 'ok' ? <PostBody post={post} /> : <p className={styles.hidden}>{t(verdict)}</p>}
            <PostActions
              entry={entry}
              onOpen={open}
              onLike={(event) => {
                if (post.like && keepsLikes) return open();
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

/** Fits a date into the narrow date column: the year goes on a second line, and "3 min ago" becomes "3 min". */
const shortenDate = (time: string) =>
  time
    .replace(/^(\d{4})-(\d+-\d+).*/, '$2 $1')
    .replace(/ (\d{4})$/, '\n$1')
    .replace(/ ago$/, '');

interface ForwardLineProps {
  entry: PostEntry;
  /** Names the post's author instead of the user who forwarded it: "Forwarded Ann" instead of "Ann Forwarded". */
  namesAuthor: boolean;
  isHidden: boolean;
}

/** If the forwarded post is hidden, this line has the only menu with which users can delete their forward. */
const ForwardLine = observer(function ForwardLine({ entry, namesAuthor, isHidden }: ForwardLineProps) {
  const posts = usePostStore();
  const { forwarderId } = entry.forward!;
  const userId = namesAuthor ? entry.post.authorId : forwarderId;
  return (
    <div className={styles.forward}>
      <Icon name="assets/images/post_forward_15.svg" width={15} />
      {namesAuthor && t('forwarded')}
      <AuthorAvatar userId={userId} size={19} sealed />
      <AuthorName className={styles.forwarder} userId={userId} badgeHeight={11} maxWidth={160} seal={false} />
      {!namesAuthor && t('forwarded')}
      {isHidden && posts.people.get(forwarderId).isSelf && (
        <Pressable className={styles.forwardMore} label={t('more')} onClick={() => openPostMoreSheet(entry)}>
          <Icon name="assets/images/icon_more_18.svg" width={18} />
        </Pressable>
      )}
    </div>
  );
});

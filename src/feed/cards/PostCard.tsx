import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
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
  /** Where a like is taken back on the post's own page only, a tap on a given one opens that page. */
  keepsLikes?: boolean;
  /** Whom the page itself offers to follow. */
  followedAbove?: number;
  /** On the user's own page the day stands in his place. */
  byDay?: boolean;
}

/** One post in a list, with everything that can be done about it. */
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
        {forward && (
          <ForwardLine
            entry={entry}
            userId={byDay ? post.authorId : forward.forwarderId}
            isHidden={verdict !== 'ok'}
          />
        )}
        <div className={styles.post} data-by-day={byDay}>
          {byDay ? (
            <time className={styles.day} data-ago={releaseTime.endsWith('前')}>
              {inShortLines(releaseTime)}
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

/** What would be too wide stands below: "05-20" above its year, "3 days" above "ago". */
const inShortLines = (time: string) =>
  time.replace(/^(\d{4})-(\d+-\d+).*/, '$2 $1').replace(/ (\S+)$/, '\n$1');

interface ForwardLineProps {
  entry: PostEntry;
  /** Who forwarded the post, or on his own page whose post it was. */
  userId: number;
  isHidden: boolean;
}

/** Of a post that is hidden by now, whoever forwarded it can still delete his forward. */
const ForwardLine = observer(function ForwardLine({ entry, userId, isHidden }: ForwardLineProps) {
  const posts = usePostStore();
  const { forwarderId } = entry.forward!;
  return (
    <div className={styles.forward}>
      <Icon name="assets/images/post_forward_15.svg" width={15} />
      <AuthorAvatar userId={userId} size={19} sealed />
      <AuthorName className={styles.forwarder} userId={userId} badgeHeight={11} maxWidth={160} seal={false} />
      {t('forwarded')}
      {isHidden && posts.people.get(forwarderId).isSelf && (
        <Pressable className={styles.forwardMore} label={t('more')} onClick={() => openPostMoreSheet(entry)}>
          <Icon name="assets/images/icon_more_18.svg" width={18} />
        </Pressable>
      )}
    </div>
  );
});

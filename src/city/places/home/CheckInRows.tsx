/*
 * Renders the posts of a place as a titled section with one row per post. The list passed in
 * decides which posts appear and in what order; the rows take only their comment count from the
 * post store, so that a newer number there wins over the listed one. Below the rows comes either a
 * footer that loads more or a skeleton.
 */
import { observer } from 'mobx-react-lite';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { t } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { AuthorAvatar, AuthorName } from '@/feed/cards/Author';
import { openPostPage } from '@/feed/store/postNavigation';
import { usePostStore } from '@/feed/store/postStoreOf';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import type { PagedList } from '@/ui_kit/lists/PagedList';
import { RefreshFooter } from '@/ui_kit/lists/RefreshFooter';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { formatCount } from '@/ui_kit/text/formatCount';
import styles from './CheckInRows.module.css';
import type { CheckIn } from './makeCheckInList';

/** The posts that were published at a place. */
export const CheckInRows = observer(function CheckInRows({ checkIns }: { checkIns: PagedList<CheckIn> }) {
  // Reading these fields inside the observer makes the section render again when the list changes.
  const { items, loaded, empty, more, loadMore } = checkIns;
  // An empty list leaves out the heading as well.
  if (empty) return null;
  // Rows appear even before the list has loaded, with the skeleton below them. If the first load
  // fails, `loaded` is still false, so the check for 'failed' is what replaces the skeleton with
  // the footer and its way to try again.
  return (
    <section>
      <h2 className={styles.title}>{t('checkInPosts')}</h2>
      {items.map((post) => (
        <CheckInRow key={post.postId} post={post} />
      ))}
      {loaded || more === 'failed' ? (
        <RefreshFooter more={more} isCompact onMore={() => void loadMore()} />
      ) : (
        <PostListSkeleton className={styles.skeleton} kind="comment" count={4} />
      )}
    </section>
  );
});

/**
 * The button that opens the post has no content of its own, so its label repeats the text of the
 * post, or a general word if there is none.
 */
const CheckInRow = observer(function CheckInRow({ post }: { post: CheckIn }) {
  const { postId, type, authorId, content, cover, releasedAt } = post;
  // If the list says 3 comments but the store holds the post with 4, the row shows 4. Without a
  // stored post, the listed count is used.
  const { commentCount } = usePostStore().post(postId) ?? post;
  // Picks the bracketed text for posts without words, and puts the play icon on the cover.
  const isVideo = type === PostType.VIDEO;
  return (
    <article className={styles.row} data-testid={`check_in_${postId}`}>
      <button
        type="button"
        className={styles.open}
        aria-label={content || t('posts')}
        onClick={() => void openPostPage(postId, type)}
      />
      <span className={styles.comments}>
        <Icon name="assets/images/list_comment.svg" width={14} height={12} color="var(--faint)" />
        {formatCount(commentCount)}
      </span>
      <div className={styles.post}>
        <p>{content || `[${t(isVideo ? 'placePostVideo' : 'placePostPhoto')}]`}</p>
        <div className={styles.author}>
          <AuthorAvatar userId={authorId} size={17} />
          <AuthorName
            className={styles.name}
            userId={authorId}
            badgeHeight={12}
            maxWidth={120}
            showsVerified
          />
          {relativeTimeText(releasedAt)}
        </div>
      </div>
      {cover && (
        <span className={styles.cover}>
          <AppImage source="network" path={cover} width={70} height={46} radius={5} />
          {isVideo && (
            <AppImage
              className={styles.play}
              source="asset"
              path="assets/images/video_play_44.svg"
              width={20}
            />
          )}
        </span>
      )}
    </article>
  );
});

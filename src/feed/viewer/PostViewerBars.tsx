import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { usePeople } from '@/people/People';
import { regionName } from '@/regions/regionName';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { TopBar } from '@/ui_kit/layout/TopBar';
import { ExpandableText } from '@/ui_kit/richtext/ExpandableText';
import type { Viewer } from '@/ui_kit/viewer/Viewer';
import { AuthorAvatar, AuthorName } from '../cards/Author';
import { CountButton } from '../cards/CountButton';
import { LikeButton } from '../cards/LikeButton';
import { isIncomplete, type Post } from '../store/Post';
import { canComment } from '../store/permissions';
import { sharePost } from '../store/postNavigation';
import { usePostStore } from '../store/postStoreOf';
import styles from './PostViewerBars.module.css';
import type { PostMediaItem } from './postMedia';

type PostViewer = Viewer<PostMediaItem>;

/** The bars above and below a post's photo or video in the full-screen viewer. */
export const PostViewerBars = observer(function PostViewerBars({ viewer }: { viewer: PostViewer }) {
  const { postId, indexInPost, isVideo } = viewer.item;
  const post = usePostStore().post(postId);
  useCompletePost(postId);
  useCloseWhenUnavailable(viewer);
  if (!post) return null;
  // Until the details are loaded, the mentioned names are unknown, so every word after an "@" is shown as a
  // mention.
  const { content, mentions = 'any', images } = post;
  const openPost = () => openPostFromViewer(viewer);
  return (
    <>
      <div className={styles.top}>
        <TopBar
          isTransparent
          title={isVideo ? '' : `${indexInPost + 1}/${images.length}`}
          start={<NavBackButton color="#ffffff" onClick={viewer.close} />}
          end={
            <Pressable label={t('more')} onClick={() => sharePost(postId)}>
              <Icon name="assets/images/button_more_horizontal_44.svg" width={44} />
            </Pressable>
          }
        />
      </div>
      <footer className={styles.bottom}>
        <Author post={post} />
        {content && (
          <ExpandableText
            className={styles.text}
            text={content}
            mentions={mentions}
            topics
            maxLines={2}
            expandLabel={t('fullText')}
            onExpand={openPost}
          />
        )}
        <Actions post={post} onOpen={openPost} />
      </footer>
    </>
  );
});

/** Loads the missing details of a post if the app has loaded only a forwarded version of the post. */
function useCompletePost(postId: number): void {
  const posts = usePostStore();
  const post = posts.post(postId);
  const needsDetail = post !== undefined && isIncomplete(post);
  useEffect(() => {
    if (needsDetail) void posts.loadDetail(postId);
  }, [posts, postId, needsDetail]);
}

/**
 * Closes the viewer when the post becomes unavailable, because it was deleted or the user has blocked or
 * unfollowed its author.
 */
function useCloseWhenUnavailable(viewer: PostViewer): void {
  const isAvailable = usePostStore().isAvailable(viewer.item.postId);
  useEffect(() => {
    if (!isAvailable) void viewer.close();
  }, [viewer, isAvailable]);
}

/** Opens the page of the current post. A playing video continues there, and a paused one starts over. */
function openPostFromViewer(viewer: PostViewer): void {
  const { item, items, playback } = viewer;
  const { postId, isVideo } = item;
  const initialPositionMs = playback?.isPlaying ? Math.round(playback.position * 1000) : undefined;
  // If the viewer shows only this post, close it: the post's page shows the same photos, and the viewer may
  // even have been opened from there.
  const showsOnlyThisPost = items.every((other) => other.postId === postId);
  if (showsOnlyThisPost) void viewer.close();
  if (isVideo) void openNamedRoute('/community_post_video', { postId, initialPositionMs });
  else void openNamedRoute('/community_post_image', { postId });
}

const Author = observer(function Author({ post }: { post: Post }) {
  const people = usePeople();
  const { authorId, releasedAt, address } = post;
  const { isSelf, isFollowing } = people.get(authorId);
  const facts = [relativeTimeText(releasedAt), regionName(address)];
  return (
    <div className={styles.author}>
      <AuthorAvatar userId={authorId} size={35} showsVerified />
      <div className={styles.texts}>
        <AuthorName className={styles.name} userId={authorId} badgeHeight={14} maxWidth={200} />
        <p className={styles.facts}>{facts.filter(Boolean).join(' · ')}</p>
      </div>
      {!isSelf && !isFollowing && (
        <Pressable className={styles.follow} onClick={() => people.follow(authorId)}>
          {t('follow')}
        </Pressable>
      )}
    </div>
  );
});

const Actions = observer(function Actions({ post, onOpen }: { post: Post; onOpen: () => void }) {
  const posts = usePostStore();
  const { postId, authorId, like, likeCount, commentCount, forwardCount } = post;
  const isCommentAllowed = canComment(post, posts.people.get(authorId));
  return (
    <div className={styles.actions}>
      <LikeButton
        className={styles.action}
        isLiked={like}
        count={likeCount}
        iconSize={18}
        onClick={() => posts.like(postId, !like)}
      >
        {likeCount || t('like')}
      </LikeButton>
      <CountButton
        className={styles.action}
        icon="comment"
        name={t('comment')}
        count={commentCount}
        aria-disabled={!isCommentAllowed}
        onClick={() => isCommentAllowed && onOpen()}
      />
      <CountButton
        className={styles.action}
        icon="share"
        name={t('forward')}
        count={forwardCount}
        onClick={() => sharePost(postId)}
      />
    </div>
  );
});

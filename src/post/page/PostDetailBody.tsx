/*
 * Lays out the upper part of a post's page: author, text, media, place, region and counts. The
 * author row is outside the visibility check, so it stays when the rest is replaced by a reason.
 * The parts are separate observers that read their own fields of the shared `Post`, so a new like
 * count redraws the counts but not the media. The like handler comes from the page and passes
 * through `Content` to `Counts`.
 */
import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { AuthorAvatar, AuthorName } from '@/feed/cards/Author';
import { CountButton } from '@/feed/cards/CountButton';
import { LikeButton } from '@/feed/cards/LikeButton';
import { PlaceLink } from '@/feed/cards/PlaceLink';
import { PostMedia } from '@/feed/cards/PostBody';
import { FollowButton } from '@/feed/cards/PostHead';
import type { Post } from '@/feed/store/Post';
import { sharePost } from '@/feed/store/postNavigation';
import { usePeople } from '@/people/People';
import { regionName } from '@/regions/regionName';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { RichText } from '@/ui_kit/richtext/RichText';
import styles from './PostDetailBody.module.css';
import type { PostDetailController } from './PostDetailController';

export interface PostDetailBodyProps {
  page: PostDetailController;
  post: Post;
  onLike: (event: MouseEvent) => void;
}

/** The post, or the reason why the user can't see it. */
export const PostDetailBody = observer(function PostDetailBody({ page, post, onLike }: PostDetailBodyProps) {
  // Any value except 'ok' doubles as a text key. 'postHidden', for instance, goes straight to `t`,
  // so a new kind of visibility also needs a text with the same name.
  const { visibility } = page;
  return (
    <article className={styles.post}>
      <AuthorRow post={post} />
      {visibility === 'ok' ? (
        <Content post={post} onLike={onLike} />
      ) : (
        <p className={styles.hidden}>{t(visibility)}</p>
      )}
    </article>
  );
});

interface PartProps {
  post: Post;
}

/**
 * Takes only `onLike` from the page's props, so that the inner parts depend on the post and not on
 * the controller.
 */
type PartWithLikeProps = PartProps & Pick<PostDetailBodyProps, 'onLike'>;

const Content = observer(function Content({ post, onLike }: PartWithLikeProps) {
  // A post without `mentions` falls back to 'any'. Empty content leaves out the text element,
  // because React displays nothing for an empty string.
  const { content, mentions = 'any', place } = post;
  return (
    <>
      {content && <RichText className={styles.text} text={content} mentions={mentions} topics />}
      <Media post={post} />
      {place && <PlaceLink place={place} className={styles.place} textsClassName={styles.placeTexts} />}
      <Region post={post} />
      <Counts post={post} onLike={onLike} />
    </>
  );
});

const AuthorRow = observer(function AuthorRow({ post: { authorId, releasedAt } }: PartProps) {
  // This hook has to run before the early return, since React requires the same hooks in the same
  // order in every render. The follow button needs all three flags to be false, so it is missing
  // for the user's own posts and for authors who are already followed or blocked.
  const { isSelf, isFollowing, isBlocking } = usePeople().get(authorId);
  if (!authorId) return null;
  return (
    <header className={styles.author}>
      <AuthorAvatar userId={authorId} size={35} showsVerified />
      <div className={styles.nameAndTime}>
        <AuthorName className={styles.name} userId={authorId} badgeHeight={14} maxWidth={228} />
        <time className={styles.time}>{relativeTimeText(releasedAt)}</time>
      </div>
      {!isSelf && !isFollowing && !isBlocking && <FollowButton userId={authorId} />}
    </header>
  );
});

const Media = observer(function Media({ post }: PartProps) {
  // The type decides first, so a video gets its play button whatever `images` contains. For other
  // types, an empty list makes the next line return `false`, which React renders as nothing.
  if (post.type === PostType.VIDEO) return <VideoWithPlayButton post={post} />;
  return post.images.length > 0 && <PostMedia post={post} />;
});

const VideoWithPlayButton = observer(function VideoWithPlayButton({ post }: PartProps) {
  const author = usePeople().get(post.authorId);
  // The `!` relies on posts of type VIDEO having a `video`, and `Media` renders this part only for
  // that type. Authors may save their own video in any case, other users only if `freeDownload` is
  // set.
  const play = () =>
    openNamedRoute('/other_common_video_show', {
      url: post.video!.videoUrl,
      useCache: true,
      nickName: author.nickname,
      maySave: author.isSelf || post.freeDownload,
    });
  return (
    <div className={styles.video}>
      <PostMedia post={post} />
      <Pressable className={styles.play} press="none" label={t('video')} onClick={play} />
    </div>
  );
});

const Region = observer(function Region({ post: { address } }: PartProps) {
  // Without an address the whole row is left out, including its icon.
  if (!address) return null;
  return (
    <p className={styles.place}>
      <Icon name="assets/images/new_post_location_17.svg" width={17} />
      {regionName(address)}
    </p>
  );
});

const Counts = observer(function Counts({ post, onLike }: PartWithLikeProps) {
  // With 0 likes the button shows a word, because 0 is falsy. Other numbers appear in full,
  // whereas the bottom bar passes them through `formatCount`.
  const { postId, like, likeCount, forwardCount } = post;
  return (
    <footer className={styles.counts}>
      <LikeButton
        className={styles.count}
        isSmall
        isLiked={like}
        count={likeCount}
        iconSize={18}
        onClick={onLike}
      >
        {likeCount || t('like')}
      </LikeButton>
      <CountButton
        className={styles.count}
        isSmall
        icon="share"
        name={t('forward')}
        count={forwardCount}
        onClick={() => sharePost(postId)}
      />
    </footer>
  );
});

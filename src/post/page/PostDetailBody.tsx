import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { AuthorAvatar, AuthorName } from '@/feed/cards/Author';
import { LikeButton } from '@/feed/cards/LikeButton';
import { labelWithCount } from '@/feed/cards/labelWithCount';
import { PostMedia } from '@/feed/cards/PostBody';
import { FollowButton } from '@/feed/cards/PostHead';
import type { Post } from '@/feed/store/Post';
import { sharePost } from '@/feed/store/postNavigation';
import { usePeople } from '@/people/People';
import { regionName } from '@/regions/regionName';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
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
  const { visibility } = page;
  return (
    <article className={styles.post}>
      <AuthorRow post={post} />
      {visibility === 'ok' ? (
        <>
          {post.content && (
            <RichText className={styles.text} text={post.content} mentions={post.mentions} topics />
          )}
          <Media post={post} />
          <Place post={post} />
          <Counts post={post} onLike={onLike} />
        </>
      ) : (
        <p className={styles.hidden}>{t(visibility)}</p>
      )}
    </article>
  );
});

interface PartProps {
  post: Post;
}

const AuthorRow = observer(function AuthorRow({ post: { authorId, releasedAt } }: PartProps) {
  const { isSelf, isFollowing, isBlocking } = usePeople().get(authorId);
  if (!authorId) return null;
  return (
    <header className={styles.author}>
      <AuthorAvatar userId={authorId} size={35} showsVerified />
      <div className={styles.nameAndTime}>
        <AuthorName
          className={styles.name}
          userId={authorId}
          badgeHeight={14}
          maxWidth={228}
          showsVerified={false}
        />
        <time className={styles.time}>{relativeTimeText(releasedAt)}</time>
      </div>
      {!isSelf && !isFollowing && !isBlocking && <FollowButton userId={authorId} />}
    </header>
  );
});

const Media = observer(function Media({ post }: PartProps) {
  const author = usePeople().get(post.authorId);
  if (post.type !== PostType.VIDEO) return post.images.length > 0 && <PostMedia post={post} />;
  const play = () => {
    const { videoUrl: url } = post.video!;
    void openNamedRoute('/other_common_video_show', {
      url,
      useCache: true,
      nickName: author.nickname,
      maySave: author.isSelf || post.freeDownload,
    });
  };
  return (
    <div className={styles.video}>
      <PostMedia post={post} />
      <Pressable className={styles.play} press="none" label={t('video')} onClick={play} />
    </div>
  );
});

/** The post's place and region. */
const Place = observer(function Place({ post: { clubInfo, address } }: PartProps) {
  const { clubId: placeId = 0, logoUrl = '', name, locationAddress } = clubInfo ?? {};
  return (
    <>
      {placeId !== 0 && (
        <Pressable
          className={styles.place}
          onClick={() => openNamedRoute('/nearby_club_index', { clubId: placeId })}
        >
          <PlaceLogo url={logoUrl} size={34} />
          <span className={styles.placeTexts}>
            <b>{name}</b>
            <span className={styles.address}>{locationAddress}</span>
          </span>
        </Pressable>
      )}
      {address && (
        <p className={styles.place}>
          <Icon name="assets/images/new_post_location_17.svg" width={17} />
          {regionName(address)}
        </p>
      )}
    </>
  );
});

const Counts = observer(function Counts({ post, onLike }: PartProps & Pick<PostDetailBodyProps, 'onLike'>) {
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
      <Pressable
        className={styles.count}
        isSmall
        label={labelWithCount(t('forward'), forwardCount)}
        onClick={() => sharePost(postId)}
      >
        <Icon name="assets/images/icon_share_18.svg" width={18} />
        {forwardCount || t('forward')}
      </Pressable>
    </footer>
  );
});

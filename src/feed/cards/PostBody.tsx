import { observer } from 'mobx-react-lite';
import type { ClubInfo as PostPlace } from '@/api/schema/gen/feed/v1/feed_pb';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import { ExpandableText } from '@/ui_kit/richtext/ExpandableText';
import type { Post } from '../store/Post';
import { openPostViewer } from '../viewer/openPostViewer';
import { mediaOf } from '../viewer/postMedia';
import { ImageGrid, PostVideoCover } from './ImageGrid';
import styles from './PostCard.module.css';
import { isUnderReview } from './postCover';

/** The text, photos or video of a post, and a link to its place. */
export function PostBody({ post }: { post: Post }) {
  const place = post.clubInfo?.clubId ? post.clubInfo : undefined;
  return (
    <>
      {post.content && (
        <ExpandableText
          className={styles.text}
          text={post.content}
          mentions={post.mentions ?? 'any'}
          topics
        />
      )}
      {(post.type === PostType.VIDEO || post.images.length > 0) && <PostMedia post={post} />}
      {place && <PlaceLink place={place} />}
    </>
  );
}

export const PostMedia = observer(function PostMedia({ post }: { post: Post }) {
  const { type, images, video } = post;
  const { isSelf } = usePeople().get(post.authorId);
  const isHidden = !isSelf && [video?.coverUrl, images[0]?.url].some((url) => url && isUnderReview(url));
  return (
    <div className={styles.media}>
      {isHidden ? (
        <AppImage source="asset" path="assets/source/image_broken.svg" width={140} radius={10} />
      ) : type === PostType.VIDEO && video ? (
        <PostVideoCover video={video} />
      ) : (
        <ImageGrid
          images={images}
          onOpen={(index, thumbnailOf) => void openPostViewer(mediaOf(post), index, thumbnailOf)}
        />
      )}
    </div>
  );
});

function PlaceLink({ place: { clubId: placeId, logoUrl, name, locationAddress } }: { place: PostPlace }) {
  return (
    <Pressable
      className={styles.place}
      onClick={() => openNamedRoute('/nearby_club_index', { clubId: placeId })}
    >
      <PlaceLogo url={logoUrl} size={34} />
      <span className={styles.placeTexts}>
        <b>{name}</b>
        <span>{locationAddress}</span>
      </span>
    </Pressable>
  );
}

import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import { w } from '@/ui_kit/layout/units';
import type { Post, PostPlace } from '../store/Post';
import { CoverPicture } from './CoverPicture';
import { type Cover, coverHeight } from './postCover';
import { TextCover } from './TextCover';
import styles from './WaterfallCover.module.css';

interface WaterfallCoverProps {
  post: Post;
  /**
   * Undefined if the post has no picture that the user may see. In that case, the tile shows the post's text.
   */
  picture?: Cover;
}

/** The upper part of a tile: the post's picture or its text. */
export function WaterfallCover({ post, picture }: WaterfallCoverProps) {
  const { place, type, images } = post;
  const placeTag = place && <PlaceTag place={place} />;
  if (!picture) return <TextCover text={post.content}>{placeTag}</TextCover>;
  const isVideo = type === PostType.VIDEO;
  const hasBadge = isVideo || images.length > 1;
  return (
    <div className={styles.cover} style={{ height: w(coverHeight(picture)) }}>
      <CoverPicture url={picture.url} />
      {hasBadge && <span className={styles.badge} data-video={isVideo} />}
      {placeTag}
    </div>
  );
}

function PlaceTag({ place }: { place: PostPlace }) {
  const open = () => openNamedRoute('/nearby_club_index', { clubId: place.clubId });
  return (
    <Pressable className={styles.place} isSmall onClick={open}>
      <PlaceLogo url={place.logoUrl} size={17} />
      <bdi className={styles.placeName}>{place.name}</bdi>
    </Pressable>
  );
}

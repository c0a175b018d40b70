import type { ClubInfo as PostPlace } from '@/api/schema/gen/feed/v1/feed_pb';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import { w } from '@/ui_kit/layout/units';
import type { Post } from '../store/Post';
import { CoverPicture } from './CoverPicture';
import { type Cover, coverHeight } from './postCover';
import { TextCover } from './TextCover';
import styles from './WaterfallCover.module.css';

/** The upper part of a tile: the post's first picture, or its text if it has no picture. */
export function WaterfallCover({ post, cover }: { post: Post; cover?: Cover }) {
  const place = post.clubInfo?.clubId ? post.clubInfo : undefined;
  if (!cover) return <TextCover text={post.content}>{place && <PlaceTag place={place} />}</TextCover>;
  const isVideo = post.type === PostType.VIDEO;
  return (
    <div className={styles.cover} style={{ height: w(coverHeight(cover)) }}>
      <CoverPicture url={cover.url} />
      {(isVideo || post.images.length > 1) && <span className={styles.badge} data-video={isVideo} />}
      {place && <PlaceTag place={place} />}
    </div>
  );
}

/** The post's place. Tapping the tag opens the place. */
function PlaceTag({ place: { clubId: placeId, logoUrl, name } }: { place: PostPlace }) {
  return (
    <Pressable
      className={styles.place}
      isSmall
      onClick={() => openNamedRoute('/nearby_club_index', { clubId: placeId })}
    >
      <PlaceLogo url={logoUrl} size={17} />
      <bdi className={styles.placeName}>{name}</bdi>
    </Pressable>
  );
}

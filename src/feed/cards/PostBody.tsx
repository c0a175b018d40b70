/*
 * Draws the content of a post: its text, then its media, then its place, leaving out what the post
 * doesn't have. `PostMedia` decides whether the user may see the pictures, and `VisibleMedia` then
 * chooses between a video cover and a photo grid.
 */
import { observer } from 'mobx-react-lite';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { isUnderReview } from '@/app/addresses';
import { usePeople } from '@/people/People';
import { AppImage } from '@/ui_kit/images/AppImage';
import { ExpandableText } from '@/ui_kit/richtext/ExpandableText';
import type { Post } from '../store/Post';
import { openPostViewer } from '../viewer/openPostViewer';
import { mediaOf } from '../viewer/postMedia';
import { ImageGrid, PostVideoCover } from './ImageGrid';
import { PlaceLink } from './PlaceLink';
import styles from './PostCard.module.css';

/** The text, photos or video of a post, and a link to its place. */
export function PostBody({ post }: { post: Post }) {
  const { content, mentions = 'any', type, images, place } = post;
  // A video post counts as having media even if its `images` are empty.
  const hasMedia = type === PostType.VIDEO || images.length > 0;
  return (
    <>
      {content && <ExpandableText className={styles.text} text={content} mentions={mentions} topics />}
      {hasMedia && <PostMedia post={post} />}
      {place && <PlaceLink place={place} className={styles.place} textsClassName={styles.placeTexts} />}
    </>
  );
}

/** The photos or the video cover of a post. While a picture is under review, only the author sees it. */
export const PostMedia = observer(function PostMedia({ post }: { post: Post }) {
  const { images, video } = post;
  const { isSelf } = usePeople().get(post.authorId);
  // Posts may lack a video or photos, so a missing address becomes an empty string and
  // `isUnderReview` still gets a string.
  const pictures = [video?.coverUrl ?? '', images[0]?.url ?? ''];
  // One match is enough to replace the whole block with the placeholder, for example a cover under
  // review.
  const isHidden = !isSelf && pictures.some(isUnderReview);
  return (
    <div className={styles.media}>
      {isHidden ? (
        <AppImage source="asset" path="assets/source/image_broken.svg" width={140} radius={10} />
      ) : (
        <VisibleMedia post={post} />
      )}
    </div>
  );
});

/**
 * A post of the video type without video data falls through to the photo grid. The grid's index is
 * passed on to the viewer unchanged, so `mediaOf` has to list the photos in the same order as
 * `images`.
 */
function VisibleMedia({ post }: { post: Post }) {
  const { type, images, video } = post;
  if (type === PostType.VIDEO && video) return <PostVideoCover video={video} />;
  return (
    <ImageGrid
      images={images}
      onOpen={(index, thumbnailOf) => void openPostViewer(mediaOf(post), index, thumbnailOf)}
    />
  );
}

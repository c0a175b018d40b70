/*
 * Draws the photos of a post, or the cover of its video. A lone photo is sized by
 * `singlePhotoSize`, while several photos share a grid whose widths come from `gridWidth` and
 * `squareSides`. A tap on a photo calls `onOpen` with the photo's index and a function that finds
 * the thumbnail for an index.
 */
import { useRef } from 'react';
import type { PostImage, PostVideo } from '@/api/schema/gen/feed/v1/feed_pb';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { w } from '@/ui_kit/layout/units';
import type { ThumbnailOf } from '@/ui_kit/viewer/ViewerStage';
import styles from './ImageGrid.module.css';
import { gridWidth, singlePhotoSize, squareSides } from './photoLayout';

// In units of 1/375 of the screen width.
const MAX_PHOTO_WIDTH = 300;
const MAX_VIDEO_WIDTH = 310;

type OnOpen = (index: number, thumbnailOf: ThumbnailOf) => void;

interface ImageGridProps {
  images: readonly PostImage[];
  onOpen: OnOpen;
}

/** Up to nine photos in one block with rounded corners. */
export function ImageGrid({ images, onOpen }: ImageGridProps) {
  const grid = useRef<HTMLDivElement>(null);
  const [first] = images;
  if (first && images.length === 1) return <SinglePhoto photo={first} onOpen={onOpen} />;
  // Looks up the element when called, not when rendered, and returns undefined once the grid is
  // unmounted. The photo buttons must stay the only children of the grid, in the order of
  // `images`, because child 2 is taken as the thumbnail of photo 2.
  const thumbnailOf = (index: number) => grid.current?.children[index];
  const sides = squareSides(images.length);
  // Without sizes there is nothing to lay out, so no empty block is left in the post.
  if (sides.length === 0) return null;
  return (
    <div ref={grid} className={styles.grid} style={{ width: w(gridWidth(images.length)) }}>
      {images.map(({ url }, index) => (
        <Pressable
          // biome-ignore lint/suspicious/noArrayIndexKey: a post may show the same photo twice
          key={index}
          press="none"
          className={styles.photo}
          label={t('image')}
          onClick={() => onOpen(index, thumbnailOf)}
        >
          <AppImage source="network" path={url} width={sides[index]} />
        </Pressable>
      ))}
    </div>
  );
}

/**
 * The index is always 0 here, so the thumbnail function ignores its argument. `currentTarget` is
 * taken from the event during the click, because React resets that property after the handler has
 * run.
 */
const SinglePhoto = ({ photo, onOpen }: { photo: PostImage; onOpen: OnOpen }) => (
  <Pressable
    press="none"
    className={styles.single}
    label={t('image')}
    onClick={({ currentTarget }) => onOpen(0, () => currentTarget)}
  >
    <AppImage source="network" path={photo.url} radius={10} {...singlePhotoSize(photo, MAX_PHOTO_WIDTH)} />
  </Pressable>
);

/** A video's cover picture with a play icon. */
export function PostVideoCover({ video }: { video: PostVideo }) {
  // `singlePhotoSize` expects `width` and `height`, so the cover's fields are renamed to fit.
  const coverSize = { width: video.coverWidth, height: video.coverHeight };
  const size = singlePhotoSize(coverSize, MAX_VIDEO_WIDTH);
  return (
    <div className={styles.video} style={{ width: w(size.width) }}>
      <AppImage source="network" path={video.coverUrl} radius={10} {...size} />
      <AppImage className={styles.play} source="asset" path="assets/images/video_play_44.svg" width={44} />
    </div>
  );
}

import type { MouseEvent } from 'react';
import type { PostImage, PostVideo } from '@/api/schema/gen/feed/v1/feed_pb';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { w } from '@/ui_kit/layout/units';
import styles from './ImageGrid.module.css';
import { gridWidth, singlePhotoSize, squareSides } from './photoLayout';

interface ImageGridProps {
  images: readonly PostImage[];
  onOpen: (index: number, thumbnailOf: (index: number) => Element | undefined) => void;
}

/** Up to nine photos in one block with rounded corners. */
export function ImageGrid({ images, onOpen }: ImageGridProps) {
  const open = (index: number) => (event: MouseEvent) => {
    const { parentElement } = event.currentTarget;
    onOpen(index, (other) => parentElement?.children[other]);
  };
  if (images.length === 1) {
    const [photo] = images;
    return (
      <Pressable press="none" className={styles.single} label={t('image')} onClick={open(0)}>
        <AppImage source="network" path={photo!.url} radius={10} {...singlePhotoSize(photo!, 300)} />
      </Pressable>
    );
  }
  const sides = squareSides(images.length);
  if (sides.length === 0) return null;
  return (
    <div className={styles.grid} style={{ width: w(gridWidth(images.length)) }}>
      {images.map(({ url }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a post may show the same photo twice
        <Pressable key={index} press="none" label={t('image')} onClick={open(index)}>
          <AppImage source="network" path={url} width={sides[index]} />
        </Pressable>
      ))}
    </div>
  );
}

/** A video's cover picture with a play icon. */
export function PostVideoCover({ video }: { video: PostVideo }) {
  const size = singlePhotoSize({ width: video.coverWidth, height: video.coverHeight }, 310);
  return (
    <div className={styles.video} style={{ width: w(size.width) }}>
      <AppImage source="network" path={video.coverUrl} radius={10} {...size} />
      <AppImage className={styles.play} source="asset" path="assets/images/video_play_44.svg" width={44} />
    </div>
  );
}

import type { MouseEvent } from 'react';
import type { PostImage, PostVideo } from '@/api/schema/gen/feed/v1/feed_pb';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { w } from '@/ui_kit/layout/units';
import styles from './ImageGrid.module.css';
import { blockWidth, singleSize, squareSides } from './photoLayout';

interface ImageGridProps {
  images: readonly PostImage[];
  onOpen: (index: number, placeOf: (index: number) => Element | undefined) => void;
}

/** Up to nine photos in one block with round corners; a tap on one shows it over the whole screen. */
export function ImageGrid({ images, onOpen }: ImageGridProps) {
  const open = (index: number) => (event: MouseEvent) => {
    const { parentElement } = event.currentTarget;
    onOpen(index, (place) => parentElement?.children[place]);
  };
  if (images.length === 1) {
    const [photo] = images;
    return (
      <Pressable press="none" className={styles.single} label={t('image')} onClick={open(0)}>
        <AppImage source="network" path={photo!.url} radius={10} {...singleSize(photo!, 300)} />
      </Pressable>
    );
  }
  const sides = squareSides(images.length);
  if (sides.length === 0) return null;
  return (
    <div className={styles.grid} style={{ width: w(blockWidth(images.length)) }}>
      {images.map(({ url }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a post may show the same photo twice
        <Pressable key={index} press="none" label={t('image')} onClick={open(index)}>
          <AppImage source="network" path={url} width={sides[index]} />
        </Pressable>
      ))}
    </div>
  );
}

/** The picture of a video, with the mark that it plays. */
export function PostVideoCover({ video }: { video: PostVideo }) {
  const size = singleSize({ width: video.coverWidth, height: video.coverHeight }, 310);
  return (
    <div className={styles.video} style={{ width: w(size.width) }}>
      <AppImage source="network" path={video.coverUrl} radius={10} {...size} />
      <AppImage className={styles.play} source="asset" path="assets/images/video_play_44.svg" width={44} />
    </div>
  );
}

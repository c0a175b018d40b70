import type { PostImage, PostVideo } from '@/api/schema/gen/feed/v1/feed_pb';
import { AppImage } from '@/ui_kit/images/AppImage';
import { w } from '@/ui_kit/layout/units';
import styles from './ImageGrid.module.css';
import { blockWidth, singleSize, squareSides } from './photoLayout';

/** Up to nine photos in one block with round corners. */
export function ImageGrid({ images }: { images: readonly PostImage[] }) {
  if (images.length === 1) {
    const [photo] = images;
    return <AppImage source="network" path={photo!.url} radius={10} {...singleSize(photo!, 300)} />;
  }
  const sides = squareSides(images.length);
  if (sides.length === 0) return null;
  return (
    <div className={styles.grid} style={{ width: w(blockWidth(images.length)) }}>
      {images.map(({ url }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a post may show the same photo twice
        <AppImage key={index} source="network" path={url} width={sides[index]} />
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

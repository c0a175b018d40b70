/*
 * Previews a post at a width of 54: a network image if there is one, otherwise text over a map
 * drawing in the current theme.
 */
import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './PostThumbnail.module.css';

interface PostThumbnailProps {
  image: string;
  /**
   * Matters only together with `image`: the play icon is laid over a picture, never over the text.
   */
  isVideo: boolean;
  /** Shown if the post has no image. */
  text: string;
}

/** A small preview of the post that a notice is about. */
export const PostThumbnail = observer(function PostThumbnail({ image, isVideo, text }: PostThumbnailProps) {
  const { settings } = useServices();
  // Also passed as the `fallback` of the network image, so both branches share one drawing per
  // theme.
  const background = `assets/source/map_post_${settings.isDark ? 'dark' : 'light'}.svg`;
  return (
    <span className={styles.box}>
      {image ? (
        <AppImage source="network" path={image} width={54} fit="cover" fallback={background} />
      ) : (
        <>
          <AppImage source="asset" path={background} width={54} fit="cover" />
          <span className={styles.text}>{text}</span>
        </>
      )}
      {image && isVideo && (
        <AppImage source="asset" path="assets/images/video_play_44.svg" width={14} className={styles.play} />
      )}
    </span>
  );
});

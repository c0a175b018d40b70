/*
 * Shows the post's picture, or its text on a themed background if there is none.
 */
import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { AppImage } from '@/ui_kit/images/AppImage';
import styles from './PostBox.module.css';

interface PostBoxProps {
  /**
   * An empty string means no picture. It also hides the play icon, so a video without a picture
   * shows just its text.
   */
  image: string;
  isVideo: boolean;
  /** For a post without a picture. */
  text: string;
}

/** The post that a notice is about, in small. */
export const PostBox = observer(function PostBox({ image, isVideo, text }: PostBoxProps) {
  const { settings } = useServices();
  // Serves twice: behind the text, and as the fallback of a network picture.
  const ground = `assets/source/map_post_${settings.isDark ? 'dark' : 'light'}.svg`;
  return (
    <span className={styles.box}>
      {image ? (
        <AppImage source="network" path={image} width={54} fit="cover" fallback={ground} />
      ) : (
        <>
          <AppImage source="asset" path={ground} width={54} fit="cover" />
          <span className={styles.text}>{text}</span>
        </>
      )}
      {image && isVideo && (
        <AppImage source="asset" path="assets/images/video_play_44.svg" width={14} className={styles.play} />
      )}
    </span>
  );
});

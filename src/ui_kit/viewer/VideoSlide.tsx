import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { LoadingMark } from '../feedback/LoadingMark';
import { AppImage } from '../images/AppImage';
import { usePicture } from '../images/usePicture';
import { useIsCovered } from '../layers/useIsCovered';
import styles from './slides.module.css';
import { useVideo } from './useVideo';
import type { ViewerItem } from './Viewer';

interface VideoSlideProps {
  item: ViewerItem;
  isShown: boolean;
}

/** Plays as soon as it shows, and stops when anything else does. A tap stops it and lets it go on. */
export const VideoSlide = observer(function VideoSlide({ item: { url, cover }, isShown }: VideoSlideProps) {
  const player = useRef<HTMLVideoElement>(null);
  const [isPlaying, setPlaying] = useState(true);
  const picture = usePicture(cover || undefined);
  const { address, failed } = useVideo(isShown ? url : undefined);
  const isCovered = useIsCovered();
  const plays = isShown && isPlaying && !isCovered;
  useEffect(() => {
    const video = player.current;
    if (!video || !address) return;
    // A browser may refuse sound until somebody has tapped: then the mark to play shows.
    if (plays) video.play().catch(() => setPlaying(false));
    return () => video.pause();
  }, [plays, address]);
  return (
    <div className={styles.slide}>
      {picture.address && <img className={styles.picture} src={picture.address} alt="" draggable={false} />}
      {address && (
        // biome-ignore lint/a11y/useMediaCaption: people's own videos have none
        <video ref={player} className={styles.picture} src={address} loop playsInline />
      )}
      <button
        type="button"
        className={styles.play}
        aria-label={t('video')}
        aria-pressed={plays}
        disabled={!address}
        onClick={() => setPlaying(!isPlaying)}
      >
        {failed ? (
          t('loadFailed')
        ) : !address ? (
          <LoadingMark size={30} />
        ) : (
          !isPlaying && <AppImage source="asset" path="assets/images/video_play_44.svg" width={60} />
        )}
      </button>
    </div>
  );
});

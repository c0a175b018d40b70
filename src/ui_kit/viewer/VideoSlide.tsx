import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { LoadingLogo } from '../feedback/LoadingLogo';
import { AppImage } from '../images/AppImage';
import { usePicture } from '../images/usePicture';
import { Playback } from '../video/Playback';
import { useHoldToFastForward } from '../video/useHoldToFastForward';
import { useVideo } from '../video/useVideo';
import { Video } from '../video/Video';
import styles from './slides.module.css';
import type { Viewer, ViewerItem } from './Viewer';

interface VideoSlideProps {
  viewer: Viewer;
  item: ViewerItem;
  isShown: boolean;
}

/** A video that plays as soon as it is shown. A tap pauses and resumes it. */
export const VideoSlide = observer(function VideoSlide(props: VideoSlideProps) {
  const { viewer, item, isShown } = props;
  const { url, origin, cover, fromCacheOnly } = item;
  const [playback] = useState(() => new Playback());
  const coverPicture = usePicture(cover || undefined);
  const { address, failed } = useVideo(isShown ? url : undefined, origin);
  useEffect(() => {
    if (isShown) viewer.setPlayback(playback);
  }, [viewer, playback, isShown]);
  const slide = useRef<HTMLDivElement>(null);
  useHoldToFastForward(slide, playback);

  const renderStatus = () => {
    if (failed || playback.hasFailed) return t(fromCacheOnly ? 'contentExpired' : 'loadFailed');
    if (playback.isLoading) return isShown && <LoadingLogo size={30} />;
    return (
      !playback.shouldPlay && <AppImage source="asset" path="assets/images/video_play_44.svg" width={60} />
    );
  };
  return (
    <div ref={slide} className={styles.slide}>
      {coverPicture.address && (
        <img className={styles.picture} src={coverPicture.address} alt="" draggable={false} />
      )}
      {address && <Video address={address} playback={playback} className={styles.picture} isLooping />}
      <button
        type="button"
        className={styles.play}
        aria-label={t('video')}
        aria-pressed={playback.isPlaying}
        disabled={!address}
        onClick={playback.toggle}
      >
        {renderStatus()}
      </button>
    </div>
  );
});

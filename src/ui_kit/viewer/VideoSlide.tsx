/*
 * Connects one video item to its own playback state and shows its cover, the video and a button
 * with the status. While the slide is shown, it requests the video and registers its playback with
 * the viewer, so that controls outside the slide act on the same object. The button and the hold
 * gesture use that playback too.
 */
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
  // The initializer function creates one playback per mounted slide, not one per render.
  const [playback] = useState(() => new Playback());
  const cover = usePicture(item.cover || undefined);
  // A slide that isn't shown passes no URL, so it requests no video.
  const video = useVideo(isShown ? item.url : undefined, item.webReference);
  useEffect(() => {
    // There is no cleanup, so the viewer keeps this playback until another slide replaces it.
    if (isShown) viewer.setPlayback(playback);
  }, [viewer, playback, isShown]);
  const slide = useRef<HTMLDivElement>(null);
  useHoldToFastForward(slide, playback);

  // The order matters: a failure hides the loading logo, and the play icon is left for a video
  // that is neither loading nor meant to play.
  const renderStatus = () => {
    if (video.hasFailed || playback.hasFailed) return t(item.fromCacheOnly ? 'contentExpired' : 'loadFailed');
    if (playback.isLoading) return isShown && <LoadingLogo size={30} />;
    if (playback.shouldPlay) return null;
    return <AppImage source="asset" path="assets/images/video_play_44.svg" width={60} />;
  };
  return (
    <div ref={slide} className={styles.slide}>
      {cover.src && <img className={styles.picture} src={cover.src} alt="" draggable={false} />}
      {video.src && <Video src={video.src} playback={playback} className={styles.picture} isLooping />}
      <button
        type="button"
        className={styles.play}
        aria-label={t('video')}
        aria-pressed={playback.isPlaying}
        disabled={!video.src}
        onClick={playback.toggle}
      >
        {renderStatus()}
      </button>
    </div>
  );
});

import { observer } from 'mobx-react-lite';
import { useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { useObjectUrl } from '@/ui_kit/images/useObjectUrl';
import { usePauseWhenHidden } from '@/ui_kit/video/usePauseWhenHidden';
import type { CameraController } from './CameraController';
import styles from './CapturedMedia.module.css';

interface CapturedMediaProps {
  camera: CameraController;
  file: Blob;
}

/** Shows the captured photo or video. The user can confirm it, or go back and take another one. */
export const CapturedMedia = observer(function CapturedMedia({ camera, file }: CapturedMediaProps) {
  const url = useObjectUrl(file);
  return (
    <section className={styles.page} aria-label={t('preview')} data-testid="taken">
      {url &&
        (file.type.startsWith('video/') ? (
          <CapturedVideo url={url} />
        ) : (
          <img className={styles.picture} src={url} alt="" draggable={false} />
        ))}
      <header className={styles.top}>
        <NavBackButton color="#ffffff" onClick={camera.retake} />
      </header>
      <footer className={styles.answers}>
        <AppButton height={36} radius={18} labelSize={14} onClick={camera.confirm}>
          {t('confirm')}
        </AppButton>
      </footer>
    </section>
  );
});

/** Plays the video in a loop. A tap pauses it. */
function CapturedVideo({ url }: { url: string }) {
  const video = useRef<HTMLVideoElement>(null);
  // Initially false, so that the play button doesn't flash before the video starts by itself.
  const [isPaused, setPaused] = useState(false);
  usePauseWhenHidden(video);
  // Browsers may refuse to play a video that the user hasn't tapped. Unlike `autoPlay`, `play` reports this.
  const play = () => void video.current!.play().catch(() => setPaused(true));
  const toggle = () => (video.current!.paused ? play() : video.current!.pause());
  return (
    <Pressable
      press="none"
      className={styles.player}
      label={t('video')}
      aria-pressed={!isPaused}
      onClick={toggle}
    >
      {/* biome-ignore lint/a11y/useMediaCaption: the user has just recorded it */}
      <video
        ref={video}
        className={styles.picture}
        src={url}
        loop
        playsInline
        onLoadedMetadata={play}
        onPlay={() => setPaused(false)}
        onPause={() => setPaused(true)}
      />
      <span className={styles.play} data-visible={isPaused}>
        <AppImage source="asset" path="assets/images/video_edit_play_80.svg" width={70} />
      </span>
    </Pressable>
  );
}

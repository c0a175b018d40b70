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
      {file.type.startsWith('video/') ? (
        <CapturedVideo url={url} />
      ) : (
        url && <img className={styles.picture} src={url} alt="" draggable={false} />
      )}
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
function CapturedVideo({ url }: { url?: string }) {
  const video = useRef<HTMLVideoElement>(null);
  const [isPlaying, setPlaying] = useState(true);
  usePauseWhenHidden(video);
  const toggle = () => {
    if (isPlaying) video.current!.pause();
    // If the browser refuses to play the video, the play button stays visible.
    else video.current!.play().catch(() => {});
  };
  return (
    <Pressable
      press="none"
      className={styles.player}
      label={t('video')}
      aria-pressed={isPlaying}
      onClick={toggle}
    >
      {/* biome-ignore lint/a11y/useMediaCaption: the user has just recorded it */}
      <video
        ref={video}
        className={styles.picture}
        src={url}
        autoPlay
        loop
        playsInline
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
      />
      <span className={styles.play} data-visible={!isPlaying}>
        <AppImage source="asset" path="assets/images/video_edit_play_80.svg" width={70} />
      </span>
    </Pressable>
  );
}

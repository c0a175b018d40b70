/*
 * Shows a blob that the camera has produced, as a looping video or as a still picture, under a
 * back button that calls `retake` and above a button that calls `confirm`. Both views load the
 * blob through one object URL. The video element is the source of truth for playback: taps command
 * the element, and its events update the React state.
 */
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
import styles from './TakenPicture.module.css';

interface TakenPictureProps {
  camera: CameraController;
  /**
   * Its MIME type selects the view: `video/mp4` would get the player, while a blob without a type
   * is shown as a picture.
   */
  taken: Blob;
}

/** What was just taken: keep it, or go back and take another. */
export const TakenPicture = observer(function TakenPicture({ camera, taken }: TakenPictureProps) {
  // This can be undefined, so the picture is left out until there is an address.
  const address = useObjectUrl(taken);
  return (
    <section className={styles.taken} aria-label={t('preview')} data-testid="taken">
      {taken.type.startsWith('video/') ? (
        <TakenVideo address={address} />
      ) : (
        address && <img className={styles.picture} src={address} alt="" draggable={false} />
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

/** Plays again and again; a tap holds it. */
function TakenVideo({ address }: { address?: string }) {
  const video = useRef<HTMLVideoElement>(null);
  // Starts as true to match `autoPlay`. After that, only the element's play and pause events
  // change it.
  const [playing, setPlaying] = useState(true);
  usePauseWhenHidden(video);
  // Doesn't set `playing` itself. Playback can also stop without a tap, and the events cover both
  // cases, so the play icon and `aria-pressed` follow the element.
  const toggle = () => void (playing ? video.current!.pause() : video.current!.play());
  return (
    <Pressable
      press="none"
      className={styles.player}
      label={t('video')}
      aria-pressed={playing}
      onClick={toggle}
    >
      {/* biome-ignore lint/a11y/useMediaCaption: the user has just recorded it */}
      <video
        ref={video}
        className={styles.picture}
        src={address}
        autoPlay
        loop
        playsInline
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
      />
      <span className={styles.play} data-visible={!playing}>
        <AppImage source="asset" path="assets/images/video_edit_play_80.svg" width={70} />
      </span>
    </Pressable>
  );
}

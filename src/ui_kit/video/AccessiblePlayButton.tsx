import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import styles from './AccessiblePlayButton.module.css';
import type { Playback } from './Playback';

/**
 * An invisible play button for keyboards and screen readers. It has no click handler, so place it inside the
 * element that handles taps on the video.
 */
export const AccessiblePlayButton = observer(function AccessiblePlayButton({
  playback,
}: {
  playback: Playback;
}) {
  return (
    <button
      type="button"
      className={styles.button}
      aria-label={t('video')}
      aria-pressed={playback.isPlaying}
    />
  );
});

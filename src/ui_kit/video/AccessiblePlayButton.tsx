import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import styles from './AccessiblePlayButton.module.css';
import type { Playback } from './Playback';

/**
 * An invisible play button for keyboards and screen readers. Place it in the element that handles taps on the
 * video: its clicks bubble up to there.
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

import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import styles from './AccessiblePlayButton.module.css';
import type { Playback } from './Playback';

/** Lies on a video that a tap plays and stops: keys and screen readers press this, and the video hears of it. */
export const AccessiblePlayButton = observer(function AccessiblePlayButton({
  playback,
}: {
  playback: Playback;
}) {
  return (
    <button type="button" className={styles.key} aria-label={t('video')} aria-pressed={playback.isPlaying} />
  );
});

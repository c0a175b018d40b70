import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import type { Playback } from './Playback';
import styles from './PlayKey.module.css';

/** Lies on a video that a tap plays and stops: keys and screen readers press this, and the video hears of it. */
export const PlayKey = observer(function PlayKey({ playback }: { playback: Playback }) {
  return (
    <button type="button" className={styles.key} aria-label={t('video')} aria-pressed={playback.isPlaying} />
  );
});

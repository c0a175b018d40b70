/*
 * Renders a "2x" label with a translated text and a row of small images, which screen readers skip
 * because their `alt` is empty.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { assetUrl } from '../images/assets';
import styles from './FastForwardHint.module.css';

/**
 * The names differ, so they also serve as React keys.
 */
const frames = [2, 3, 4, 5].map((number) => `assets/source/video_fast_forward_${number}.svg`);

/** Shown while a video plays at double speed. */
export const FastForwardHint = observer(function FastForwardHint() {
  return (
    <p className={styles.hint}>
      2x {t('fastForwarding')}
      <span className={styles.frames}>
        {frames.map((name) => (
          <img key={name} src={assetUrl(name)} alt="" />
        ))}
      </span>
    </p>
  );
});

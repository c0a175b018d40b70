/*
 * Draws a ring with a percentage from the shared publishProgress store, and nothing while that
 * store is inactive.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import styles from './PublishProgressOverlay.module.css';
import { publishProgress } from './publishProgress';

/** Shows the progress of pending posts on top of every page. */
export const PublishProgressOverlay = observer(function PublishProgressOverlay() {
  const { isActive, progress } = publishProgress;
  if (!isActive) return null;
  // Rounds down, so that 100% doesn't appear early: a progress of 0.996 shows 99%. The ring uses
  // the exact value, with an offset of 0.004.
  const percent = Math.floor(progress * 100);
  return (
    <div
      className={styles.box}
      role="progressbar"
      aria-label={t('publishing')}
      aria-valuenow={percent}
      data-testid="publish_progress"
    >
      <div className={styles.ring}>
        <svg viewBox="0 0 36 36" aria-hidden>
          <circle cx="18" cy="18" r="17" />
          <circle cx="18" cy="18" r="17" pathLength="1" strokeDashoffset={1 - progress} />
        </svg>
        <span>{percent}%</span>
      </div>
      <p>{t('publishing')}</p>
    </div>
  );
});

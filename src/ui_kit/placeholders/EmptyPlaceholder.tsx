import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { AppButton } from '../buttons/AppButton';
import styles from './EmptyPlaceholder.module.css';

/** Stands in for an empty list; screens that want it lower add room above it. */
export const EmptyPlaceholder = observer(function EmptyPlaceholder({ text }: { text?: string }) {
  return (
    <div className={styles.placeholder} data-testid="empty_placeholder">
      <span className={styles.picture} />
      <p className={styles.text}>{text ?? t('text00039')}</p>
    </div>
  );
});

/** For lists of users that a filter can empty. */
export const EmptyPlaceholderWithAction = observer(function EmptyPlaceholderWithAction(props: {
  onAction: () => void;
}) {
  return (
    <div className={styles.placeholder} data-testid="empty_placeholder">
      <span className={styles.picture} />
      <p className={`${styles.text} ${styles.hint}`}>{t('text00965')}</p>
      <AppButton
        className={styles.action}
        width={181}
        height={42}
        radius={21}
        labelSize={14}
        labelColor="var(--primary)"
        background="var(--fill)"
        onClick={props.onAction}
      >
        {t('text00966')}
      </AppButton>
    </div>
  );
});

/** Where the content would stand when it could not be had. */
export const FailedPlaceholder = observer(function FailedPlaceholder({ onRetry }: { onRetry: () => void }) {
  return (
    <div className={styles.placeholder} data-testid="failed_placeholder">
      <span className={styles.picture} />
      <p className={`${styles.text} ${styles.hint}`}>{t('text00041')}</p>
      <AppButton
        className={styles.action}
        width={121}
        height={38}
        radius={19}
        labelSize={14}
        labelColor="var(--primary)"
        background="var(--fill)"
        onClick={onRetry}
      >
        {t('text00852')}
      </AppButton>
    </div>
  );
});

import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { t } from '@/app/texts/texts';
import { AppButton } from '../buttons/AppButton';
import { useAutoRetry } from '../feedback/useAutoRetry';
import styles from './EmptyPlaceholder.module.css';

export const EmptyPlaceholder = observer(function EmptyPlaceholder({ text }: { text?: string }) {
  return (
    <Picture testId="empty_placeholder">
      <p className={styles.text}>{text ?? t('nothingHere')}</p>
    </Picture>
  );
});

/** Shown if no user matches the list's filter, with a button to change the filter. */
export const EmptyPlaceholderWithAction = observer(function EmptyPlaceholderWithAction(props: {
  onAction: () => void;
}) {
  return (
    <Picture testId="empty_placeholder">
      <p className={`${styles.text} ${styles.hint}`}>{t('noMatchingUsers')}</p>
      <Pill width={181} text={t('adjustFilters')} onClick={props.onAction} />
    </Picture>
  );
});

interface FailedPlaceholderProps {
  onRetry: () => void;
  /** Disables automatic retries, for failures that a better connection doesn't fix. */
  waitsForTap?: boolean;
}

/** Shown instead of content that has failed to load, with a retry button. */
export const FailedPlaceholder = observer(function FailedPlaceholder(props: FailedPlaceholderProps) {
  const { onRetry, waitsForTap = false } = props;
  useAutoRetry(!waitsForTap, onRetry);
  return (
    <Picture testId="failed_placeholder">
      <p className={`${styles.text} ${styles.hint}`}>{t('loadFailed')}</p>
      <Pill width={121} text={t('retry')} onClick={onRetry} />
    </Picture>
  );
});

function Picture({ testId, children }: { testId: string; children: ReactNode }) {
  return (
    <div className={styles.placeholder} data-testid={testId}>
      <span className={styles.picture} />
      {children}
    </div>
  );
}

function Pill({ width, text, onClick }: { width: number; text: string; onClick: () => void }) {
  return (
    <AppButton className={styles.pill} width={width} height={42} radius={21} labelSize={14} onClick={onClick}>
      {text}
    </AppButton>
  );
}

import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { LoadingMark } from '../feedback/LoadingMark';
import styles from './RefreshHeader.module.css';
import type { PullPhase } from './usePullToRefresh';

/** Lies above the list's first row, out of sight until the list is pulled down. */
export const RefreshHeader = observer(function RefreshHeader({ phase }: { phase: PullPhase }) {
  return (
    <div className={styles.header} aria-hidden={phase === 'rest'}>
      <LoadingMark still={phase !== 'refreshing'} />
      <span className={styles.text}>{phase === 'refreshing' ? t('refreshing') : t('releaseToRefresh')}</span>
    </div>
  );
});

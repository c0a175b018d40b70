/*
 * Turns the pull phase that `RefreshListView` passes down into a status text and a logo that is
 * static except while refreshing, and keeps no state itself.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { LoadingLogo } from '../feedback/LoadingLogo';
import { w } from '../layout/units';
import styles from './RefreshHeader.module.css';
import { HEADER_HEIGHT, type PullPhase } from './usePullToRefresh';

/**
 * Functions, so that `t` runs during rendering and not once at import.
 */
const texts: Record<PullPhase, () => string> = {
  rest: () => t('releaseToRefresh'),
  pulled: () => t('releaseToRefresh'),
  refreshing: () => t('refreshing'),
  failed: () => t('loadFailed'),
};

/** The pull-to-refresh header. It is hidden above the first row until the list is pulled down. */
export const RefreshHeader = observer(function RefreshHeader({ phase }: { phase: PullPhase }) {
  // At rest the same text as for `pulled` is already rendered, so `aria-hidden` keeps screen
  // readers from announcing it.
  return (
    <div className={styles.header} style={{ height: w(HEADER_HEIGHT) }} aria-hidden={phase === 'rest'}>
      <LoadingLogo isStatic={phase !== 'refreshing'} />
      <span className={styles.text}>{texts[phase]()}</span>
    </div>
  );
});

import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { useAutoRetry } from '../feedback/useAutoRetry';
import type { MoreState } from './PagedList';
import styles from './RefreshFooter.module.css';
import { useReachedEnd } from './useReachedEnd';

const texts: Record<MoreState, () => string> = {
  idle: () => t('pullToLoadMore'),
  loading: () => t('loading'),
  ended: () => '——  THE END  ——',
  failed: () => t('loadFailed'),
};

interface RefreshFooterProps {
  more: MoreState;
  isCompact?: boolean;
  onMore: () => void;
}

/**
 * Loads the next page when the user scrolls near the footer. After a failure, retries when the user taps the
 * footer or the phone is back online.
 */
export const RefreshFooter = observer(function RefreshFooter(props: RefreshFooterProps) {
  const { more, isCompact, onMore } = props;
  const footer = useRef<HTMLDivElement>(null);
  useReachedEnd(footer, more === 'idle', onMore);
  useAutoRetry(more === 'failed', onMore);
  return (
    <div ref={footer} className={styles.footer} data-compact={isCompact} data-testid="list_footer">
      {more === 'failed' ? <Pressable onClick={onMore}>{texts.failed()}</Pressable> : texts[more]()}
    </div>
  );
});

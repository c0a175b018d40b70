import { observer } from 'mobx-react-lite';
import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { texts } from '@/app/texts/texts';
import { useAutoRetry } from '../feedback/useAutoRetry';
import { FailedPlaceholder } from '../placeholders/EmptyPlaceholder';
import type { MoreState } from './PagedList';
import { RefreshFooter } from './RefreshFooter';
import { RefreshHeader } from './RefreshHeader';
import styles from './RefreshListView.module.css';
import { usePullToRefresh } from './usePullToRefresh';
import { useScrollScaling } from './useScrollScaling';

/** The parts of a `PagedList` that `RefreshListView` uses. A simpler list may have only some of them. */
export interface RefreshableList {
  refresh?: () => Promise<unknown>;
  /** Reloads everything. Only needed if `refresh` merely adds new items. */
  reload?: () => Promise<unknown>;
  /** Adds new items on top without moving the visible ones. */
  prependNew?: () => Promise<unknown>;
  loadMore?: () => Promise<unknown>;
  more?: MoreState;
  loaded?: boolean;
  /** Whether the latest refresh failed. The list may still show older rows. */
  failed?: boolean;
  empty?: boolean;
}

interface RefreshListViewProps {
  /** Omit `list` if all rows are stored on the phone and nothing has to be loaded. */
  list?: RefreshableList;
  children: ReactNode;
  /** Shown until the first page arrives. */
  skeleton?: ReactNode;
  /** Shown if the list is empty. */
  placeholder?: ReactNode;
  canRefresh?: boolean;
  canLoadMore?: boolean;
  hasCompactFooter?: boolean;
  /** The scrolling element, for virtualized lists. */
  ref?: RefObject<HTMLDivElement | null>;
  /**
   * Whether the list itself can have the focus, so that the arrow keys scroll it. Only needed if the rows
   * can't be focused.
   */
  isFocusable?: boolean;
  className?: string;
  testId?: string;
}

/** A list that refreshes when it is pulled down at its top and loads more at its end. */
export const RefreshListView = observer(function RefreshListView(props: RefreshListViewProps) {
  const { list = {}, canRefresh = true, canLoadMore = true, className = '' } = props;
  const ownRef = useRef<HTMLDivElement>(null);
  const scroller = props.ref ?? ownRef;
  const content = useRef<HTMLDivElement>(null);
  // Keep the scroll position when the width of the screen changes. Virtualized lists pass their own `ref` and
  // do this themselves.
  useScrollScaling(ownRef);
  const refresh = useRefresh(list);
  const hasHeader = canRefresh && refresh !== undefined;
  const phase = usePullToRefresh(scroller, content, hasHeader ? refresh : undefined);
  const hasFooter = canLoadMore && list.loadMore !== undefined && statusOf(list) === 'filled';
  useRetryOfFailedRefresh(list, hasFooter);
  useReloadOnLanguageChange(list);
  return (
    <div
      ref={scroller}
      className={`${styles.scroller} ${className}`}
      tabIndex={props.isFocusable ? 0 : undefined}
      data-scroller
      data-testid={props.testId}
    >
      <div ref={content} className={styles.content}>
        {hasHeader && <RefreshHeader phase={phase} />}
        <Rows list={list} skeleton={props.skeleton} placeholder={props.placeholder}>
          {props.children}
        </Rows>
        {hasFooter && (
          <RefreshFooter
            more={list.more ?? 'idle'}
            isCompact={props.hasCompactFooter}
            onMore={() => void list.loadMore?.()}
          />
        )}
      </div>
    </div>
  );
});

/**
 * Returns a function that refreshes the list and resolves to false if that failed. Undefined if the list can't
 * be refreshed.
 */
function useRefresh(list: RefreshableList): (() => Promise<boolean>) | undefined {
  // `list` can be a new object in each render, and only the latest one knows whether the refresh has failed.
  const latestList = useRef(list);
  latestList.current = list;
  if (!list.refresh) return undefined;
  return async () => {
    await latestList.current.refresh?.();
    return !latestList.current.failed;
  };
}

/**
 * Retries a failed refresh while older rows are visible. `FailedPlaceholder` and the footer have their own
 * retry.
 */
function useRetryOfFailedRefresh(list: RefreshableList, hasFooter: boolean): void {
  const hasOutdatedRows = list.failed === true && statusOf(list) !== 'failed';
  const isRetriedByFooter = hasFooter && list.more === 'failed';
  useAutoRetry(hasOutdatedRows && !isRetriedByFooter, () => (list.prependNew ?? list.refresh)?.());
}

/**
 * Reloads an open list when the app's language changes, because the server translates a part of the content.
 */
function useReloadOnLanguageChange(list: RefreshableList): void {
  const { language } = texts;
  const loadedLanguage = useRef(language);
  // If the language changes while the first page is loading, reload the list once that page has arrived.
  const isLoaded = list.loaded !== false;
  useEffect(() => {
    if (!isLoaded || loadedLanguage.current === language) return;
    loadedLanguage.current = language;
    void (list.reload ?? list.refresh)?.();
  });
}

type ListStatus = 'loading' | 'failed' | 'empty' | 'filled';

/** A list without the property `loaded` has its rows from the start. */
function statusOf({ loaded = true, failed, empty }: RefreshableList): ListStatus {
  if (!loaded) return failed ? 'failed' : 'loading';
  return empty ? 'empty' : 'filled';
}

interface RowsProps extends Pick<RefreshListViewProps, 'children' | 'skeleton' | 'placeholder'> {
  list: RefreshableList;
}

const Rows = observer(function Rows({ list, children, skeleton, placeholder }: RowsProps) {
  switch (statusOf(list)) {
    case 'loading':
      return skeleton ?? children;
    case 'failed':
      return <FailedPlaceholder onRetry={() => void list.refresh?.()} />;
    case 'empty':
      return placeholder ?? children;
    case 'filled':
      return children;
  }
});

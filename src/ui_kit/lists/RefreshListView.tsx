import { observer } from 'mobx-react-lite';
import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { texts } from '@/app/texts/texts';
import { useRetry } from '../feedback/useRetry';
import { FailedPlaceholder } from '../placeholders/EmptyPlaceholder';
import type { MoreState } from './PagedList';
import { RefreshFooter } from './RefreshFooter';
import { RefreshHeader } from './RefreshHeader';
import styles from './RefreshListView.module.css';
import { usePullToRefresh } from './usePullToRefresh';
import { useScrollAnchor } from './useScrollAnchor';

/** What the view asks of a list: a `PagedList`, or as much of one as the page has. */
export interface RefreshableList {
  refresh?: () => Promise<unknown>;
  /** All anew, where a refresh only brings what has come since. */
  reload?: () => Promise<unknown>;
  /** Puts what is new on top; whoever reads stays where he is. */
  prependNew?: () => Promise<unknown>;
  loadMore?: () => Promise<unknown>;
  more?: MoreState;
  loaded?: boolean;
  failed?: boolean;
  empty?: boolean;
}

interface RefreshListViewProps {
  list: RefreshableList;
  children: ReactNode;
  /** In place of the rows until the first page is there. */
  skeleton?: ReactNode;
  /** In place of the rows when there are none. */
  placeholder?: ReactNode;
  /** Off where pulling down belongs to someone else. */
  refreshes?: boolean;
  loads?: boolean;
  /** Comments and pickers have a lower footer. */
  lowFooter?: boolean;
  /** The element that scrolls, for lists that draw only what is in sight. */
  ref?: RefObject<HTMLDivElement | null>;
  /** Nothing in it can be tapped: the keyboard scrolls the list itself. */
  isText?: boolean;
  className?: string;
  testId?: string;
}

/** A list that refreshes when it is pulled down at its top and loads more at its end. */
export const RefreshListView = observer(function RefreshListView(props: RefreshListViewProps) {
  const { list, refreshes = true, loads = true, lowFooter = false, className = '' } = props;
  const own = useRef<HTMLDivElement>(null);
  const scroller = props.ref ?? own;
  const content = useRef<HTMLDivElement>(null);
  // Lists that draw only what is in sight see to theirs themselves.
  useScrollAnchor(own);
  const latest = useRef(list);
  latest.current = list;
  const refresh = async () => {
    await list.refresh!();
    return !latest.current.failed;
  };
  const phase = usePullToRefresh(scroller, content, refreshes && list.refresh ? refresh : undefined);
  useLanguage(list);
  const growing = loads && list.loadMore && list.loaded !== false && !list.empty;
  // What is there already waits for what is new, unless the footer asks anyway.
  const isAsked = growing && list.more === 'failed';
  useRetry(list.loaded === true && list.failed === true && !isAsked, () =>
    (list.prependNew ?? list.refresh)?.(),
  );
  return (
    <div
      ref={scroller}
      className={`${styles.scroller} ${className}`}
      tabIndex={props.isText ? 0 : undefined}
      data-scroller
      data-testid={props.testId}
    >
      <div ref={content} className={styles.content}>
        {refreshes && list.refresh && <RefreshHeader phase={phase} />}
        <Rows {...props} />
        {growing && (
          <RefreshFooter more={list.more ?? 'idle'} low={lowFooter} onMore={() => void list.loadMore?.()} />
        )}
      </div>
    </div>
  );
});

/** The server puts times, places and much else into words: a list that stays open speaks the app's new language. */
function useLanguage(list: RefreshableList): void {
  const { language } = texts;
  const listed = useRef(language);
  // What is still on its way may have been asked for in the old one.
  const isThere = list.loaded !== false;
  useEffect(() => {
    if (!isThere || listed.current === language) return;
    listed.current = language;
    void (list.reload ?? list.refresh)?.();
  });
}

const Rows = observer(function Rows({ list, children, skeleton, placeholder }: RefreshListViewProps) {
  if (list.loaded === false) {
    if (list.failed) return <FailedPlaceholder onRetry={() => void list.refresh?.()} />;
    return skeleton ?? children;
  }
  return list.empty ? (placeholder ?? children) : children;
});

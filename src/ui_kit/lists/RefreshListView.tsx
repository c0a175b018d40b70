import { observer } from 'mobx-react-lite';
import { type ReactNode, type Ref, useRef } from 'react';
import type { MoreState } from './PagedList';
import { RefreshFooter } from './RefreshFooter';
import styles from './RefreshListView.module.css';

/** What the list can do: a `PagedList`, or the two operations by themselves. */
export interface RefreshableList {
  refresh?: () => Promise<unknown>;
  loadMore?: () => Promise<unknown>;
  more?: MoreState;
}

export interface RefreshListViewProps {
  list: RefreshableList;
  children: ReactNode;
  /** Off where the page above refreshes, or where the list never grows. */
  refreshes?: boolean;
  loads?: boolean;
  /** The footer is lower in comments and pickers. */
  lowFooter?: boolean;
  /** The element that scrolls, for lists that draw only what is in sight. */
  ref?: Ref<HTMLDivElement>;
  className?: string;
  testId?: string;
}

/** Pulling down at the top refreshes, reaching the end loads more. */
export const RefreshListView = observer(function RefreshListView(props: RefreshListViewProps) {
  const { list, children, loads = true, lowFooter = false, className = '' } = props;
  const own = useRef<HTMLDivElement>(null);
  return (
    <div
      ref={props.ref ?? own}
      className={`${styles.scroller} ${className}`}
      data-testid={props.testId}
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        if (loads && scrollHeight - scrollTop - clientHeight < clientHeight) void list.loadMore?.();
      }}
    >
      {children}
      {loads && list.loadMore && <RefreshFooter more={list.more ?? 'idle'} low={lowFooter} />}
    </div>
  );
});

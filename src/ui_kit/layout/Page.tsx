import { type ReactNode, useRef, useState } from 'react';
import styles from './Page.module.css';
import { type StatusBarTone, useStatusBarTone } from './statusBarTone';
import { TopBar, type TopBarProps } from './TopBar';

export interface PageProps extends TopBarProps {
  children: ReactNode;
  background?: 'surface' | 'gray' | 'softBlack' | 'black';
  /** False if the content has a scrolling list of its own. */
  scrolls?: boolean;
  /** Fixed below the content, such as a button or an input. */
  bottom?: ReactNode;
  /** False for a page that renders its own bar. */
  bar?: boolean;
  statusBar?: StatusBarTone;
  testId?: string;
}

/** A page with a top bar, which gets a divider as soon as the content is scrolled. */
export function Page(props: PageProps) {
  const {
    children,
    background = 'surface',
    scrolls = true,
    bottom,
    bar = true,
    statusBar = 'theme',
    testId,
  } = props;
  const [isScrolled, onScroll] = useIsScrolled();
  useStatusBarTone(statusBar);
  return (
    <div className={styles.page} data-background={background} data-testid={testId}>
      {bar && <TopBar {...props} hasDivider={props.hasDivider ?? isScrolled} />}
      <div
        className={`${styles.body} ${scrolls ? styles.scrolls : ''}`}
        data-scroller={scrolls || undefined}
        onScrollCapture={({ target, currentTarget }) => {
          // If the page itself scrolls, ignore the scroll events of text fields on it.
          if (!scrolls || target === currentTarget) onScroll(target as HTMLElement);
        }}
      >
        {children}
      </div>
      {bottom}
    </div>
  );
}

const MEASURE_INTERVAL_MS = 100;

/**
 * Returns whether the content is scrolled. Call the returned function with the scrolling element on each
 * scroll event.
 */
function useIsScrolled(): [boolean, (scroller: HTMLElement) => void] {
  /** The page or list that the user has scrolled. Undefined while it is at its top. */
  const [scrolled, setScrolled] = useState<HTMLElement>();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const onScroll = (scroller: HTMLElement) => {
    // Don't measure on each scroll event. Lists change their rows while they scroll, so each measurement
    // would cause a reflow.
    timer.current ??= setTimeout(() => {
      timer.current = undefined;
      if (scroller.scrollTop > 0) setScrolled(scroller);
      // Ignore other elements at their top, such as a horizontal list inside the scrolled page.
      else setScrolled((last) => (last === scroller ? undefined : last));
    }, MEASURE_INTERVAL_MS);
  };
  return [scrolled !== undefined, onScroll];
}

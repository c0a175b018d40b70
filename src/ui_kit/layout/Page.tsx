import { type ReactNode, useRef, useState } from 'react';
import styles from './Page.module.css';
import { type StatusBarTone, useStatusBarTone } from './statusBarTone';
import { TopBar, type TopBarProps } from './TopBar';

export interface PageProps extends TopBarProps {
  children: ReactNode;
  background?: 'surface' | 'grey' | 'softBlack' | 'black';
  /** The content scrolls as a whole, unless a list or another part of it does so itself. */
  scrolls?: boolean;
  /** Fixed under the content: an input row, a main button. */
  bottom?: ReactNode;
  /** False for a page that brings its own bar. */
  bar?: boolean;
  statusBar?: StatusBarTone;
  testId?: string;
}

/** A whole page: its bar, its content, and the line between them once content scrolls beneath the bar. */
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
  const [scrolled, look] = useIsScrolled();
  useStatusBarTone(statusBar);
  return (
    <div className={styles.page} data-background={background} data-testid={testId}>
      {bar && <TopBar {...props} hasDivider={props.hasDivider ?? scrolled} />}
      <div
        className={`${styles.body} ${scrolls ? styles.scrolls : ''}`}
        data-scroller={scrolls || undefined}
        onScrollCapture={({ target }) => look(target as HTMLElement)}
      >
        {children}
      </div>
      {bottom}
    </div>
  );
}

const POLL_INTERVAL = 100;

/** Whether content lies under the bar, as far as the last `look` at its scroller told. */
function useIsScrolled(): [boolean, (scroller: HTMLElement) => void] {
  const [isScrolled, setScrolled] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const look = (scroller: HTMLElement) => {
    // Lists change their rows while they scroll: measured at each step, they would be laid out twice a frame.
    timer.current ??= setTimeout(() => {
      timer.current = undefined;
      if (scroller.scrollHeight > scroller.clientHeight) setScrolled(scroller.scrollTop > 0);
    }, POLL_INTERVAL);
  };
  return [isScrolled, look];
}

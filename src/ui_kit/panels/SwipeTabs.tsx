import { Children, type ReactNode, useLayoutEffect, useRef } from 'react';
import styles from './SwipeTabs.module.css';

interface SwipeTabsProps {
  selected: number;
  /** A swipe has come to rest on another tab. */
  onSelect: (tab: number) => void;
  children: ReactNode;
}

/** Pages side by side, one of them in sight: a swipe moves on to the next. Each keeps its own place. */
export function SwipeTabs({ selected, onSelect, children }: SwipeTabsProps) {
  const strip = useRef<HTMLDivElement>(null);
  const drawn = useRef(false);
  // Before anything is drawn: the page that leaves stays in sight until it is gone.
  useLayoutEffect(() => {
    const { clientWidth, scrollLeft } = strip.current!;
    const left = selected * clientWidth;
    if (drawn.current && Math.abs(scrollLeft - left) > 1) strip.current!.dataset.moving = 'true';
    strip.current!.scrollTo({ left, behavior: drawn.current ? 'smooth' : 'instant' });
    drawn.current = true;
  }, [selected]);
  const move = () => {
    strip.current!.dataset.moving = 'true';
  };
  const settle = () => {
    delete strip.current!.dataset.moving;
    const { scrollLeft, clientWidth } = strip.current!;
    const tab = Math.round(scrollLeft / clientWidth);
    if (tab !== selected) onSelect(tab);
  };
  return (
    <div ref={strip} className={styles.strip} onScroll={move} onScrollEnd={settle}>
      {Children.map(children, (page, tab) => (
        <div className={styles.page} role="tabpanel" inert={tab !== selected}>
          {page}
        </div>
      ))}
    </div>
  );
}

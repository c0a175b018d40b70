import { Children, type ReactNode, type UIEvent, useLayoutEffect, useRef } from 'react';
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
  /** On its way to the chosen page, and no finger has stopped it. */
  const slides = useRef(false);
  // Before anything is drawn: the page that leaves stays in sight until it is gone.
  useLayoutEffect(() => {
    const { clientWidth, scrollLeft } = strip.current!;
    const left = selected * clientWidth;
    slides.current = drawn.current && Math.abs(scrollLeft - left) > 1;
    if (slides.current) strip.current!.dataset.moving = 'true';
    strip.current!.scrollTo({ left, behavior: drawn.current ? 'smooth' : 'instant' });
    drawn.current = true;
  }, [selected]);
  // Whoever comes back finds the page that he chose, though it was still on its way when he left.
  useLayoutEffect(
    () => () => {
      drawn.current = false;
    },
    [],
  );
  // Whoever leaves while they still move hides them: they tell of it once more, and have no width any more.
  const move = ({ currentTarget }: UIEvent<HTMLElement>) => {
    currentTarget.dataset.moving = 'true';
  };
  const settle = ({ currentTarget }: UIEvent<HTMLElement>) => {
    delete currentTarget.dataset.moving;
    const { scrollLeft, clientWidth } = currentTarget;
    const tab = Math.round(scrollLeft / clientWidth);
    const isLate = slides.current;
    slides.current = false;
    if (clientWidth === 0 || tab === selected) return;
    // Another page was chosen just as the last one arrived.
    if (isLate) currentTarget.scrollTo({ left: selected * clientWidth, behavior: 'smooth' });
    else onSelect(tab);
  };
  const hold = () => {
    slides.current = false;
  };
  return (
    <div ref={strip} className={styles.strip} onPointerDown={hold} onScroll={move} onScrollEnd={settle}>
      {Children.map(children, (page, tab) => (
        <div className={styles.page} role="tabpanel" inert={tab !== selected}>
          {page}
        </div>
      ))}
    </div>
  );
}

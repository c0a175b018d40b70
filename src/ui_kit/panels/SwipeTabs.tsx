import { Children, type ReactNode, type UIEvent, useLayoutEffect, useRef } from 'react';
import styles from './SwipeTabs.module.css';

interface SwipeTabsProps {
  selected: number;
  /** Called when the user has swiped to another tab. */
  onSelect: (tab: number) => void;
  children: ReactNode;
}

/**
 * The content of several tabs. The user swipes between them, and each keeps its scroll position.
 *
 * The tabs lie side by side in a strip that scrolls. While it scrolls, the attribute `data-moving` makes the
 * style sheet render all tabs, and not only the selected one.
 */
export function SwipeTabs({ selected, onSelect, children }: SwipeTabsProps) {
  const strip = useRef<HTMLDivElement>(null);
  /** False until the strip has scrolled to the selected tab for the first time. */
  const isShown = useRef(false);
  /** True while the strip scrolls to the selected tab by itself, unless the user touches it. */
  const isAutoScrolling = useRef(false);
  // Use a layout effect, because `data-moving` must be set before the next frame. Otherwise, the old tab
  // would disappear before it has scrolled away.
  useLayoutEffect(() => {
    const { clientWidth, scrollLeft, dataset } = strip.current!;
    const left = selected * clientWidth;
    const isAtTab = Math.abs(scrollLeft - left) <= 1;
    isAutoScrolling.current = isShown.current && !isAtTab;
    if (isAutoScrolling.current) dataset.moving = 'true';
    strip.current!.scrollTo({ left, behavior: isShown.current ? 'smooth' : 'instant' });
    isShown.current = true;
  }, [selected]);
  // React runs this cleanup when the page is hidden. When the page is shown again, the strip then jumps to
  // the selected tab without an animation.
  useLayoutEffect(
    () => () => {
      isShown.current = false;
    },
    [],
  );
  const onScroll = ({ currentTarget }: UIEvent<HTMLElement>) => {
    currentTarget.dataset.moving = 'true';
  };
  const onScrollEnd = ({ currentTarget }: UIEvent<HTMLElement>) => {
    delete currentTarget.dataset.moving;
    const { scrollLeft, clientWidth } = currentTarget;
    const tab = Math.round(scrollLeft / clientWidth);
    const wasAutoScrolling = isAutoScrolling.current;
    isAutoScrolling.current = false;
    const isHidden = clientWidth === 0;
    if (isHidden || tab === selected) return;
    // If `selected` changes just before an automatic scroll ends, the strip stops at the previous tab. Scroll
    // on to the new tab.
    if (wasAutoScrolling) currentTarget.scrollTo({ left: selected * clientWidth, behavior: 'smooth' });
    else onSelect(tab);
  };
  const onPointerDown = () => {
    isAutoScrolling.current = false;
  };
  return (
    <div
      ref={strip}
      className={styles.strip}
      onPointerDown={onPointerDown}
      onScroll={onScroll}
      onScrollEnd={onScrollEnd}
    >
      {Children.map(children, (page, tab) => (
        <div className={styles.page} role="tabpanel" inert={tab !== selected}>
          {page}
        </div>
      ))}
    </div>
  );
}

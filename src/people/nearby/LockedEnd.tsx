/*
 * Renders a footer that calls `onLocked` when it is tapped or when the user scrolls the
 * surrounding list to its end. It must be inside an element with `data-scroller`.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import styles from '@/ui_kit/lists/RefreshFooter.module.css';

/** Where a list ends for whoever may not see more of it: reaching it, or a tap, explains why. */
export const LockedEnd = observer(function LockedEnd({ onLocked }: { onLocked: () => void }) {
  const end = useRef<HTMLDivElement>(null);
  // Lets the listener, which is attached once on mount, call the newest `onLocked`.
  const explain = useRef(onLocked);
  explain.current = onLocked;
  useEffect(() => {
    const scroller = end.current!.closest('[data-scroller]')!;
    // Remembered so that staying at the end explains nothing twice; scrolling away arms it again.
    let wasAtEnd = false;
    const follow = () => {
      // Scroll positions can be fractional, so one pixel is tolerated: 599.5 + 400 counts as the
      // end of 1000.
      const isAtEnd = scroller.scrollTop + scroller.clientHeight >= scroller.scrollHeight - 1;
      if (isAtEnd && !wasAtEnd) explain.current();
      wasAtEnd = isAtEnd;
    };
    scroller.addEventListener('scroll', follow, { passive: true });
    return () => scroller.removeEventListener('scroll', follow);
  }, []);
  return (
    <div ref={end} className={styles.footer}>
      <Pressable onClick={onLocked}>{t('pullToLoadMore')}</Pressable>
    </div>
  );
});

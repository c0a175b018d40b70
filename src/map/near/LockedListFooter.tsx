import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import styles from '@/ui_kit/lists/RefreshFooter.module.css';

/**
 * The end of a list that shows only the first few people. Calls `explainLock` when the user taps the footer
 * or scrolls to it.
 */
export const LockedListFooter = observer(function LockedListFooter({
  explainLock,
}: {
  explainLock: () => void;
}) {
  const end = useRef<HTMLDivElement>(null);
  const explainLockRef = useRef(explainLock);
  explainLockRef.current = explainLock;
  useEffect(() => {
    const scroller = end.current!.closest('[data-scroller]')!;
    let wasAtEnd = false;
    const onScroll = () => {
      const isAtEnd = scroller.scrollTop + scroller.clientHeight >= scroller.scrollHeight - 1;
      if (isAtEnd && !wasAtEnd) explainLockRef.current();
      wasAtEnd = isAtEnd;
    };
    scroller.addEventListener('scroll', onScroll, { passive: true });
    return () => scroller.removeEventListener('scroll', onScroll);
  }, []);
  return (
    <div ref={end} className={styles.footer}>
      <Pressable onClick={explainLock}>{t('pullToLoadMore')}</Pressable>
    </div>
  );
});

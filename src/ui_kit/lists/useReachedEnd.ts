import { type RefObject, useEffect, useRef } from 'react';

/**
 * Calls when the end of a scroller's content is in sight, or less than a screen below it, for as long as it is
 * `isAwaited`: each time it is looked for anew, since what came last may not have pushed it away.
 */
export function useReachedEnd(
  end: RefObject<HTMLElement | null>,
  isAwaited: boolean,
  onReached: () => void,
): void {
  const latest = useRef(onReached);
  latest.current = onReached;
  useEffect(() => {
    const element = end.current;
    if (!element || !isAwaited) return;
    const observer = new IntersectionObserver(
      (entries) => {
        // On a busy phone several come at once, the latest last.
        if (!entries.at(-1)!.isIntersecting) return;
        latest.current();
        observer.unobserve(element);
        observer.observe(element);
      },
      { root: element.closest('[data-scroller]'), rootMargin: '0px 0px 80% 0px' },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [end, isAwaited]);
}

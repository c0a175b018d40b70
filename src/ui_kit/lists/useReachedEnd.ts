import { type RefObject, useEffect, useRef } from 'react';

/**
 * Calls `onReached` while the end of a scroller's content is visible or less than a screen away. It is called again
 * if the end is still near afterwards, for example because the new page was short.
 */
export function useReachedEnd(
  end: RefObject<HTMLElement | null>,
  isEnabled: boolean,
  onReached: () => void,
): void {
  const latest = useRef(onReached);
  latest.current = onReached;
  useEffect(() => {
    const element = end.current;
    if (!element || !isEnabled) return;
    const observer = new IntersectionObserver(
      (entries) => {
        // A busy browser reports several changes at once. Only the last one is current.
        if (!entries.at(-1)!.isIntersecting) return;
        latest.current();
        observer.unobserve(element);
        observer.observe(element);
      },
      { root: element.closest('[data-scroller]'), rootMargin: '0px 0px 80% 0px' },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [end, isEnabled]);
}

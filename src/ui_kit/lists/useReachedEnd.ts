import { type RefObject, useEffect, useRef } from 'react';

/**
 * Calls `onReached` when the end of a scroller's content is visible or less than a screen away. Calls it
 * again while the end stays that close, for example because the new page was short.
 */
export function useReachedEnd(
  end: RefObject<HTMLElement | null>,
  isEnabled: boolean,
  onReached: () => void,
): void {
  const latestOnReached = useRef(onReached);
  latestOnReached.current = onReached;
  useEffect(() => {
    const element = end.current;
    if (!element || !isEnabled) return;
    const observer = new IntersectionObserver(
      (entries) => {
        // A busy browser reports several changes at once. Only the last one is current.
        if (!entries.at(-1)!.isIntersecting) return;
        latestOnReached.current();
        // Observe the element again to find out whether the end is still near.
        observer.unobserve(element);
        observer.observe(element);
      },
      { root: element.closest('[data-scroller]'), rootMargin: '0px 0px 80% 0px' },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [end, isEnabled]);
}

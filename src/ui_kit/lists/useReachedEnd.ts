import { type RefObject, useEffect, useState } from 'react';

/** Whether the end of a scroller's content is in sight, or less than a screen below it. */
export function useReachedEnd(end: RefObject<HTMLElement | null>): boolean {
  const [reached, setReached] = useState(false);
  useEffect(() => {
    if (!end.current) return;
    const observer = new IntersectionObserver(([entry]) => setReached(entry!.isIntersecting), {
      root: end.current.closest('[data-scroller]'),
      rootMargin: '0px 0px 80% 0px',
    });
    observer.observe(end.current);
    return () => observer.disconnect();
  }, [end]);
  return reached;
}

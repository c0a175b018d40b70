import { type RefObject, useLayoutEffect, useState } from 'react';

/** How far below the beginning of what scrolls a list starts, in pixels, while what stands above it grows. */
export function useStart(
  list: RefObject<HTMLElement | null>,
  scroller: RefObject<HTMLElement | null>,
  isOn: boolean,
): number {
  const [start, setStart] = useState(0);
  useLayoutEffect(() => {
    const [rows, view] = [list.current, scroller.current];
    if (!isOn || !rows || !view) return;
    const measure = () => {
      if (view.clientHeight === 0) return;
      setStart(
        Math.round(rows.getBoundingClientRect().top - view.getBoundingClientRect().top + view.scrollTop),
      );
    };
    measure();
    // Whatever grows above the rows makes all of it grow.
    let frame = 0;
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    });
    observer.observe(view.firstElementChild!);
    return () => {
      cancelAnimationFrame(frame);
      observer.disconnect();
    };
  }, [list, scroller, isOn]);
  return start;
}

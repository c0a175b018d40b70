import { type RefObject, useLayoutEffect, useState } from 'react';

/** How far below the beginning of what scrolls a list starts, in pixels, while what stands above it grows. */
export function useListOffset(list: RefObject<HTMLElement | null>, isOn: boolean): number {
  const [start, setStart] = useState(0);
  useLayoutEffect(() => {
    const rows = list.current;
    // When a page shows again, this runs before its own view knows what scrolls.
    const view = rows?.closest('[data-scroller]');
    if (!isOn || !rows || !view) return;
    const measure = () => {
      if (view.clientHeight === 0) return;
      setStart(
        Math.round(rows.getBoundingClientRect().top - view.getBoundingClientRect().top + view.scrollTop),
      );
    };
    measure();
    let frame = 0;
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    });
    for (const part of partsAbove(rows, view)) observer.observe(part);
    return () => {
      cancelAnimationFrame(frame);
      observer.disconnect();
    };
  }, [list, isOn]);
  return start;
}

/** Only these: the rows themselves tell of every change, too, and would be measured without end. */
function partsAbove(rows: Element, view: Element): Element[] {
  const above: Element[] = [];
  for (let part = rows; part !== view; part = part.parentElement!) {
    for (let one = part.previousElementSibling; one; one = one.previousElementSibling) above.push(one);
  }
  return above;
}

import { type RefObject, useLayoutEffect, useState } from 'react';

/** Measures how far below the top of the scrolled content a list starts, in pixels, also when that changes. */
export function useListOffset(list: RefObject<HTMLElement | null>, isEnabled: boolean): number {
  const [offset, setOffset] = useState(0);
  useLayoutEffect(() => {
    const rows = list.current;
    // When a hidden page is shown again, this effect runs before the page's ref to its scroller is set.
    const view = rows?.closest('[data-scroller]');
    if (!isEnabled || !rows || !view) return;
    const measure = () => {
      if (view.clientHeight === 0) return;
      setOffset(
        Math.round(rows.getBoundingClientRect().top - view.getBoundingClientRect().top + view.scrollTop),
      );
    };
    measure();
    let frame = 0;
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    });
    for (const part of elementsAbove(rows, view)) observer.observe(part);
    return () => {
      cancelAnimationFrame(frame);
      observer.disconnect();
    };
  }, [list, isEnabled]);
  return offset;
}

/**
 * All elements above the list. The list itself isn't observed: its height changes with every row that is rendered.
 */
function elementsAbove(rows: Element, view: Element): Element[] {
  const above: Element[] = [];
  for (let part = rows; part !== view; part = part.parentElement!) {
    for (let one = part.previousElementSibling; one; one = one.previousElementSibling) above.push(one);
  }
  return above;
}

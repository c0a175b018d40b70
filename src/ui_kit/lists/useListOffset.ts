import { type RefObject, useLayoutEffect, useState } from 'react';

/** Returns how far below the top of the scrolled content a list starts, in pixels. */
export function useListOffset(list: RefObject<HTMLElement | null>, isEnabled: boolean): number {
  const [offset, setOffset] = useState(0);
  useLayoutEffect(() => {
    const element = list.current;
    // Find the scroller in the DOM. When a hidden page is shown again, the page's ref to it isn't set yet.
    const scroller = element?.closest('[data-scroller]');
    if (!isEnabled || !element || !scroller) return;
    const measure = () => {
      const isHidden = scroller.clientHeight === 0;
      if (isHidden) return;
      const topOnScreen = element.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
      setOffset(Math.round(topOnScreen + scroller.scrollTop));
    };
    measure();
    let frame = 0;
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    });
    for (const above of elementsAbove(element, scroller)) observer.observe(above);
    return () => {
      cancelAnimationFrame(frame);
      observer.disconnect();
    };
  }, [list, isEnabled]);
  return offset;
}

/** Returns all elements whose height moves the list: those before the list or before one of its ancestors. */
function elementsAbove(list: Element, scroller: Element): Element[] {
  const above: Element[] = [];
  for (let parent = list; parent !== scroller; parent = parent.parentElement!) {
    let sibling = parent.previousElementSibling;
    while (sibling) {
      above.push(sibling);
      sibling = sibling.previousElementSibling;
    }
  }
  return above;
}

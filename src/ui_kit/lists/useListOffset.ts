import { type RefObject, useLayoutEffect, useState } from 'react';

/** Returns the distance from the top of the scrolled content to the list, in pixels. */
export function useListOffset(list: RefObject<HTMLElement | null>, isEnabled: boolean): number {
  const [offset, setOffset] = useState(0);
  useLayoutEffect(() => {
    const element = list.current;
    // Find the scroller in the DOM, because the ref to the scroller isn't set yet when a hidden page is shown
    // again.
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

/** Returns all elements above the list. If the height of one of them changes, the list moves. */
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

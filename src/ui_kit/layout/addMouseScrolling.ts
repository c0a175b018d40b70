import { addDragListener } from '../gestures/addDragListener';
import { clamp } from '../gestures/clamp';
import { findHorizontalScroller } from './findHorizontalScroller';

/** After a swipe, the content scrolls on by the distance that the swipe would cover in this time. */
const MOMENTUM_SECONDS = 0.2;

/**
 * Lets the user scroll horizontal lists by dragging them with the mouse. Browsers support this only for
 * touch. Returns a disposer.
 */
export function addMouseScrolling(phone: HTMLElement): () => void {
  let scroller: HTMLElement;
  let startLeft = 0;
  /** The distance between the scroller's snap positions. */
  let snapDistance = 1;
  let isDragging = false;
  // Each change of `scrollLeft` causes a `scrollend` event. Hide these events until the mouse button is
  // released. Otherwise, tabs would be selected in the middle of a drag.
  const hideScrollEnd = (event: Event) => {
    if (isDragging && event.target === scroller) event.stopPropagation();
  };
  phone.addEventListener('scrollend', hideScrollEnd, { capture: true });
  const removeDragListener = addDragListener(phone, {
    onStart: ({ x, y }, target, isMouse) => {
      if (!isMouse || Math.abs(x) <= Math.abs(y)) return false;
      // Also handle the drag if the list can't scroll any further. Otherwise, releasing the mouse would click
      // an item.
      const found = findHorizontalScroller(target, x, phone) ?? findHorizontalScroller(target, -x, phone);
      if (!found) return false;
      scroller = found;
      startLeft = scroller.scrollLeft;
      // After the last drag, the list may still be moving without snapping.
      scroller.style.scrollSnapType = '';
      snapDistance = getComputedStyle(scroller).scrollSnapType === 'none' ? 1 : scroller.clientWidth;
      scroller.style.scrollSnapType = 'none';
      isDragging = true;
      return true;
    },
    onMove: ({ x }) => {
      scroller.scrollLeft = startLeft - x;
    },
    onEnd: ({ speedX }) => {
      isDragging = false;
      const released = scroller;
      const restoreSnapping = () => {
        released.style.scrollSnapType = '';
      };
      const maxLeft = released.scrollWidth - released.clientWidth;
      const target = released.scrollLeft - speedX * MOMENTUM_SECONDS;
      const left = clamp(Math.round(target / snapDistance) * snapDistance, 0, maxLeft);
      released.addEventListener('scrollend', restoreSnapping, { once: true });
      const isAtTarget = Math.abs(left - released.scrollLeft) < 1;
      if (isAtTarget) released.dispatchEvent(new Event('scrollend'));
      else released.scrollTo({ left, behavior: 'smooth' });
    },
  });
  return () => {
    removeDragListener();
    phone.removeEventListener('scrollend', hideScrollEnd, { capture: true });
  };
}

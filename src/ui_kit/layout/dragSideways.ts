import { followDrags } from '../gestures/followDrags';
import { findSideways } from './findSideways';

/** In seconds: a row that is thrown glides on as far as it would have come in this time. */
const GLIDE = 0.2;

/** What goes on to the side follows a finger by itself, but no mouse: here that takes hold of it. */
export function dragSideways(phone: HTMLElement): () => void {
  let row: HTMLElement;
  let start = 0;
  /** The row rests only at multiples of this. */
  let step = 1;
  return followDrags(phone, {
    begins: ({ x, y }, target, isMouse) => {
      const found = isMouse && Math.abs(x) > Math.abs(y) && findSideways(target, x, phone);
      // Pages side by side have tabs to click on.
      if (!found || found.querySelector(':scope > [role="tabpanel"]')) return false;
      row = found;
      start = row.scrollLeft;
      step = getComputedStyle(row).scrollSnapType === 'none' ? 1 : row.clientWidth;
      row.style.scrollSnapType = 'none';
      return true;
    },
    moves: ({ x }) => {
      row.scrollLeft = start - x;
    },
    ends: ({ speedX }) => {
      const left = Math.round((row.scrollLeft - speedX * GLIDE) / step) * step;
      row.scrollTo({ left, behavior: 'smooth' });
      row.addEventListener(
        'scrollend',
        ({ currentTarget }) => {
          (currentTarget as HTMLElement).style.scrollSnapType = '';
        },
        { once: true },
      );
    },
  });
}

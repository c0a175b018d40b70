import { addDragListener } from '../gestures/addDragListener';
import { findSideways } from './findSideways';

/** In seconds: a row that is thrown glides on as far as it would have come in this time. */
const GLIDE = 0.2;

/** What goes on to the side follows a finger by itself, but no mouse: here that takes hold of it. */
export function dragSideways(phone: HTMLElement): () => void {
  let row: HTMLElement;
  let start = 0;
  /** The row rests only at multiples of this. */
  let step = 1;
  return addDragListener(phone, {
    begins: ({ x, y }, target, isMouse) => {
      if (!isMouse || Math.abs(x) <= Math.abs(y)) return false;
      // Pulled beyond its end a row stays, and nothing on it is clicked either.
      const found = findSideways(target, x, phone) ?? findSideways(target, -x, phone);
      if (!found) return false;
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
      const moved = row;
      const rest = () => {
        moved.style.scrollSnapType = '';
      };
      const end = moved.scrollWidth - moved.clientWidth;
      const left = Math.round((moved.scrollLeft - speedX * GLIDE) / step) * step;
      const way = Math.min(Math.max(left, 0), end) - moved.scrollLeft;
      if (Math.abs(way) < 1) return rest();
      moved.scrollTo({ left, behavior: 'smooth' });
      moved.addEventListener('scrollend', rest, { once: true });
    },
  });
}

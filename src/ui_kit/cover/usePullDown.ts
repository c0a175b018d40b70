import { type RefObject, useEffect, useRef } from 'react';
import { addDragListener } from '../gestures/addDragListener';

/** In pixels: pulled further than this, the content lets go. */
const LETS_GO = 137;
/** The content follows the finger only so far. */
const RESISTANCE = 0.55;

/** Tells when a scroller's content is pulled down well past its top. */
export function usePullDown(
  scroller: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
  onPulledDown: () => void,
): void {
  const latest = useRef(onPulledDown);
  latest.current = onPulledDown;
  useEffect(() => {
    const [view, moved] = [scroller.current!, content.current!];
    let hasLetGo = false;
    const moveTo = (distance: number) => {
      moved.style.transform = distance > 0 ? `translateY(${distance}px)` : '';
    };
    const rest = () => {
      moved.style.transition = '';
      moveTo(0);
    };
    return addDragListener(view, {
      onStart: ({ x, y }) => view.scrollTop <= 0 && y > Math.abs(x),
      onMove: ({ y }) => {
        if (hasLetGo) return;
        moved.style.transition = 'none';
        moveTo(y * RESISTANCE);
        if (y * RESISTANCE <= LETS_GO) return;
        hasLetGo = true;
        rest();
        latest.current();
      },
      onEnd: () => {
        hasLetGo = false;
        rest();
      },
    });
  }, [scroller, content]);
}

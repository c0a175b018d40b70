import { type RefObject, useEffect, useRef } from 'react';
import { addDragListener } from '../gestures/addDragListener';

/** In pixels. */
const OPEN_DISTANCE = 137;
/** The content moves less than the finger. */
const RESISTANCE = 0.55;

/** Calls `onOpen` when the user pulls a scroller's content down far enough beyond its top. */
export function usePullToOpen(
  scroller: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
  onOpen: () => void,
): void {
  const latestOnOpen = useRef(onOpen);
  latestOnOpen.current = onOpen;
  useEffect(() => {
    const [view, pulled] = [scroller.current!, content.current!];
    let hasOpened = false;
    const moveTo = (distance: number) => {
      pulled.style.transform = distance > 0 ? `translateY(${distance}px)` : '';
    };
    const moveBack = () => {
      pulled.style.transition = '';
      moveTo(0);
    };
    return addDragListener(view, {
      onStart: ({ x, y }) => view.scrollTop <= 0 && y > Math.abs(x),
      onMove: ({ y }) => {
        if (hasOpened) return;
        pulled.style.transition = 'none';
        moveTo(y * RESISTANCE);
        if (y * RESISTANCE <= OPEN_DISTANCE) return;
        hasOpened = true;
        moveBack();
        latestOnOpen.current();
      },
      onEnd: () => {
        hasOpened = false;
        moveBack();
      },
    });
  }, [scroller, content]);
}

import { type RefObject, useEffect, useRef } from 'react';
import { addPullListener } from '../gestures/addPullListener';

const OPEN_DISTANCE_PX = 137;
/** While the user pulls, the content moves by this fraction of the finger's distance. */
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
    const { style } = content.current!;
    let hasOpened = false;
    const moveBack = () => {
      style.transition = '';
      style.transform = '';
    };
    return addPullListener(scroller.current!, {
      onPull: (fingerDistance) => {
        if (hasOpened) return;
        const distance = fingerDistance * RESISTANCE;
        style.transition = 'none';
        style.transform = `translateY(${distance}px)`;
        if (distance <= OPEN_DISTANCE_PX) return;
        hasOpened = true;
        moveBack();
        latestOnOpen.current();
      },
      onRelease: () => {
        hasOpened = false;
        moveBack();
      },
    });
  }, [scroller, content]);
}

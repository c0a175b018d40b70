import { type RefObject, useEffect } from 'react';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import { pixelsPerUnit } from '@/ui_kit/layout/units';

/** The page follows a finger that pulls at its top only so far, in design units. */
const MAX_OVERSCROLL = 110;

/**
 * Tells the page's style how far somebody pulls it down beyond its top, as `--pulled`: its cover grows with
 * it.
 */
export function useOverscroll(page: RefObject<HTMLElement | null>, scroller: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const [view, { style }] = [scroller.current!, page.current!];
    const pull = (distance: number) => style.setProperty('--pulled', distance.toFixed(1));
    return addDragListener(view, {
      onStart: ({ x, y }) => view.scrollTop <= 0 && y > Math.abs(x),
      onMove: ({ y }) => {
        view.dataset.pulled = 'true';
        pull(MAX_OVERSCROLL * (1 - Math.exp(-Math.max(y, 0) / pixelsPerUnit(view) / 250)));
      },
      onEnd: () => {
        delete view.dataset.pulled;
        pull(0);
      },
    });
  }, [page, scroller]);
}

import { type RefObject, useEffect } from 'react';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import { pixelsPerUnit } from '@/ui_kit/layout/units';

/** In design units. */
const MAX_OVERSCROLL = 110;

/** Lets the user pull the page down beyond its top. Sets `--pulled` to the distance in design units. */
export function useOverscroll(page: RefObject<HTMLElement | null>, scroller: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const [view, { style }] = [scroller.current!, page.current!];
    const setPulled = (distance: number) => style.setProperty('--pulled', distance.toFixed(1));
    return addDragListener(view, {
      onStart: ({ x, y }) => view.scrollTop <= 0 && y > Math.abs(x),
      onMove: ({ y }) => {
        view.dataset.pulled = 'true';
        setPulled(MAX_OVERSCROLL * (1 - Math.exp(-Math.max(y, 0) / pixelsPerUnit(view) / 250)));
      },
      onEnd: () => {
        delete view.dataset.pulled;
        setPulled(0);
      },
    });
  }, [page, scroller]);
}

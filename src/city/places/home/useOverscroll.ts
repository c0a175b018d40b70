import { type RefObject, useEffect } from 'react';
import { addPullListener } from '@/ui_kit/gestures/addPullListener';
import { pixelsPerUnit } from '@/ui_kit/layout/units';

/**
 * The maximum pull distance, in units of 1/375 of the screen width. The page approaches this limit but never
 * reaches it.
 */
const MAX_OVERSCROLL = 110;
/** The larger this value, the less the page moves with the finger. */
const RESISTANCE = 250;

/**
 * Lets the user pull the page down beyond its top. Sets `--pulled` to how far the page has moved, in units of
 * 1/375 of the screen width.
 */
export function useOverscroll(page: RefObject<HTMLElement | null>, scroller: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const view = scroller.current!;
    const setPulled = (distance: number) => page.current!.style.setProperty('--pulled', distance.toFixed(1));
    return addPullListener(view, {
      onPull: (fingerDistance) => {
        view.dataset.pulled = 'true';
        const distance = fingerDistance / pixelsPerUnit(view);
        setPulled(MAX_OVERSCROLL * (1 - Math.exp(-distance / RESISTANCE)));
      },
      onRelease: () => {
        delete view.dataset.pulled;
        setPulled(0);
      },
    });
  }, [page, scroller]);
}

import { type RefObject, useEffect, useRef, useState } from 'react';
import { pixelsPerUnit } from '../layout/units';
import { useScrollScaling } from './useScrollScaling';

interface VisibleRange {
  /** In units of 1/375 of the screen width, measured from the top of the content. */
  top: number;
  bottom: number;
}

/**
 * The range moves in steps of this size, so that scrolling rarely re-renders the list. In units of 1/375 of
 * the screen width.
 */
export const STEP = 60;
/**
 * This much content is rendered above and below the viewport, so that fast scrolling shows no gaps. In units
 * of 1/375 of the screen width.
 */
export const OVERSCAN = 360;
/** The height of a common phone, used for the first render, before the list has been measured. */
const USUAL_HEIGHT = 812;

/**
 * Returns the part of a list that must be rendered, for virtual scrolling. If there is other content above
 * the list, pass the list's element as `start`.
 *
 * Call `updateRange` after setting `scrollTop` in code. The scroll event would come too late: the browser
 * would first paint the new position without content.
 */
export function useVisibleRange(
  scroller: RefObject<HTMLElement | null>,
  start?: RefObject<HTMLElement | null>,
): VisibleRange & { updateRange: RefObject<() => void> } {
  useScrollScaling(scroller);
  const updateRangeRef = useRef(() => {});
  const [range, setRange] = useState<VisibleRange>({ top: -OVERSCAN, bottom: USUAL_HEIGHT + OVERSCAN });
  // Don't use a layout effect here. When a hidden page is shown again, layout effects run before the ref to
  // the scroller is set.
  useEffect(() => {
    const view = scroller.current;
    if (!view) return;
    // Measured only on a resize, because measuring would slow down scrolling.
    let unit = 1;
    let height = 0;
    /** The height of the content above the list, in pixels. */
    let above = 0;
    const updateRange = () => {
      const position = Math.floor((view.scrollTop - above) / unit / STEP) * STEP;
      const top = position - OVERSCAN;
      const bottom = position + STEP + height + OVERSCAN;
      setRange((last) => (last.top === top && last.bottom === bottom ? last : { top, bottom }));
    };
    const resized = new ResizeObserver(() => {
      unit = pixelsPerUnit(view);
      height = Math.ceil(view.clientHeight / unit);
      if (start?.current) above = topWithin(view, start.current);
      // Don't update the range while the page is hidden and has no height.
      if (height > 0) updateRange();
    });
    updateRangeRef.current = updateRange;
    resized.observe(view);
    if (start) resized.observe(view.firstElementChild!);
    view.addEventListener('scroll', updateRange, { passive: true });
    return () => {
      resized.disconnect();
      view.removeEventListener('scroll', updateRange);
    };
  }, [scroller, start]);
  return { ...range, updateRange: updateRangeRef };
}

const topWithin = (view: HTMLElement, element: HTMLElement) =>
  element.getBoundingClientRect().top - view.getBoundingClientRect().top + view.scrollTop;

import { type RefObject, useEffect, useRef, useState } from 'react';
import { pixelsPerUnit } from '../layout/units';
import { useScrollAnchor } from './useScrollAnchor';

interface VisibleRange {
  /** In design units from the beginning of the content. */
  top: number;
  bottom: number;
}

/** The range moves in steps of this: in between, scrolling draws nothing, and seldom two tiles come at once. */
export const STEP = 60;
/** Drawn beyond the screen on both sides, so that a fast finger meets no empty place. */
export const OVERSCAN = 360;

/**
 * Virtual scrolling: the part of a scroller's content that is worth drawing. Whoever scrolls by itself calls `follow` then: the browser
 * would tell only after it has shown the new place empty. Where other things stand above the content, `start` is the
 * element that it begins with.
 */
export function useVisibleRange(
  scroller: RefObject<HTMLElement | null>,
  start?: RefObject<HTMLElement | null>,
): VisibleRange & { follow: RefObject<() => void> } {
  useScrollAnchor(scroller);
  const latest = useRef(() => {});
  const [range, setRange] = useState<VisibleRange>({ top: -OVERSCAN, bottom: 812 + OVERSCAN });
  // Not a layout effect: when a page shows again, those of its rows run before the scroller around them is known.
  useEffect(() => {
    const view = scroller.current;
    if (!view) return;
    let unit = 1;
    let height = 0;
    let above = 0;
    const follow = () => {
      const place = Math.floor((view.scrollTop - above) / unit / STEP) * STEP;
      const top = place - OVERSCAN;
      const bottom = place + STEP + height + OVERSCAN;
      setRange((last) => (last.top === top && last.bottom === bottom ? last : { top, bottom }));
    };
    const resized = new ResizeObserver(() => {
      unit = pixelsPerUnit(view);
      height = Math.ceil(view.clientHeight / unit);
      if (start?.current) above = topWithin(view, start.current);
      // A hidden page has no size; it keeps what it showed.
      if (height > 0) follow();
    });
    latest.current = follow;
    resized.observe(view);
    if (start) resized.observe(view.firstElementChild!);
    view.addEventListener('scroll', follow, { passive: true });
    return () => {
      resized.disconnect();
      view.removeEventListener('scroll', follow);
    };
  }, [scroller, start]);
  return { ...range, follow: latest };
}

const topWithin = (view: HTMLElement, part: HTMLElement) =>
  part.getBoundingClientRect().top - view.getBoundingClientRect().top + view.scrollTop;

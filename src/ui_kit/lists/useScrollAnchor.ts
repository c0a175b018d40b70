import { type RefObject, useEffect, useRef } from 'react';
import { pixelsPerUnit } from '../layout/units';

/**
 * All that scrolls grows with the screen, but a browser keeps its place in pixels. Whoever unfolds his phone or turns
 * it goes on reading where he was, also when he did so on a page above this one. A list that knows its place better
 * finds it itself.
 */
export function useScrollAnchor(
  scroller: RefObject<HTMLElement | null>,
  findAgain?: (growth: number) => void,
): void {
  const last = useRef({ width: 0, unit: 0, top: 0 });
  const latest = useRef(findAgain);
  useEffect(() => {
    latest.current = findAgain;
  });
  useEffect(() => {
    const view = scroller.current;
    if (!view) return;
    const note = () => {
      // Another width will be told of in a moment: what has moved then is the browser's doing.
      if (view.clientWidth === last.current.width) last.current.top = view.scrollTop;
    };
    const resized = new ResizeObserver(() => {
      const width = view.clientWidth;
      if (width === 0) return;
      const unit = pixelsPerUnit(view);
      const { unit: before, top } = last.current;
      // The beginning stays where it is.
      if (before > 0 && unit !== before && top !== 0) {
        if (latest.current) latest.current(unit / before);
        else view.scrollTop = (top * unit) / before;
      }
      last.current = { width, unit, top: view.scrollTop };
    });
    resized.observe(view);
    view.addEventListener('scroll', note, { passive: true });
    return () => {
      resized.disconnect();
      view.removeEventListener('scroll', note);
    };
  }, [scroller]);
}

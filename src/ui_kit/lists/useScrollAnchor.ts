import { type RefObject, useEffect, useRef } from 'react';
import { pixelsPerUnit } from '../layout/units';

/**
 * Keeps the scroll position when the screen's width changes, for example when a phone is unfolded. The content scales
 * with the width, but the browser keeps `scrollTop` in pixels. Virtualized lists restore their position in `onScale`.
 */
export function useScrollAnchor(
  scroller: RefObject<HTMLElement | null>,
  onScale?: (factor: number) => void,
): void {
  const last = useRef({ width: 0, unit: 0, top: 0 });
  const latest = useRef(onScale);
  useEffect(() => {
    latest.current = onScale;
  });
  useEffect(() => {
    const view = scroller.current;
    if (!view) return;
    const savePosition = () => {
      // After a change of width, it was the browser that scrolled. The observer is about to restore the position.
      if (view.clientWidth === last.current.width) last.current.top = view.scrollTop;
    };
    const resized = new ResizeObserver(() => {
      const width = view.clientWidth;
      if (width === 0) return;
      const unit = pixelsPerUnit(view);
      const { unit: lastUnit, top } = last.current;
      if (lastUnit > 0 && unit !== lastUnit && top !== 0) {
        if (latest.current) latest.current(unit / lastUnit);
        else view.scrollTop = (top * unit) / lastUnit;
      }
      last.current = { width, unit, top: view.scrollTop };
    });
    resized.observe(view);
    view.addEventListener('scroll', savePosition, { passive: true });
    return () => {
      resized.disconnect();
      view.removeEventListener('scroll', savePosition);
    };
  }, [scroller]);
}

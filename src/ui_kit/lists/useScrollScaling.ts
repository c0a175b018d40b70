import { type RefObject, useEffect, useRef } from 'react';
import { pixelsPerUnit } from '../layout/units';

/**
 * Keeps the scroll position when the screen's width changes, for example when a phone is unfolded: the
 * content scales with the width, but the browser keeps `scrollTop` in pixels. Virtualized lists restore their
 * position in `onScale`.
 */
export function useScrollScaling(
  scroller: RefObject<HTMLElement | null>,
  onScale?: (factor: number) => void,
): void {
  const last = useRef({ width: 0, pixelsPerUnit: 0, scrollTop: 0 });
  const latestOnScale = useRef(onScale);
  useEffect(() => {
    latestOnScale.current = onScale;
  });
  useEffect(() => {
    const view = scroller.current;
    if (!view) return;
    const savePosition = () => {
      // Ignore scroll events that the browser sends after a resize, because the observer restores the old
      // position.
      const isResized = view.clientWidth !== last.current.width;
      if (!isResized) last.current.scrollTop = view.scrollTop;
    };
    const restorePosition = (factor: number) => {
      if (last.current.scrollTop === 0) return;
      if (latestOnScale.current) latestOnScale.current(factor);
      else view.scrollTop = last.current.scrollTop * factor;
    };
    const resizeObserver = new ResizeObserver(() => {
      const isHidden = view.clientWidth === 0;
      if (isHidden) return;
      const scale = pixelsPerUnit(view);
      const lastScale = last.current.pixelsPerUnit;
      if (lastScale > 0 && scale !== lastScale) restorePosition(scale / lastScale);
      last.current = { width: view.clientWidth, pixelsPerUnit: scale, scrollTop: view.scrollTop };
    });
    resizeObserver.observe(view);
    view.addEventListener('scroll', savePosition, { passive: true });
    return () => {
      resizeObserver.disconnect();
      view.removeEventListener('scroll', savePosition);
    };
  }, [scroller]);
}

import { addDragListener } from './addDragListener';
import { addPinchListener } from './addPinchListener';
import { fittedSize, fullWidthScale, settle, UNZOOMED, type Zoom, zoomBy } from './zoom';

const DOUBLE_TAP_MS = 300;
const DOUBLE_TAP_SCALE = 2;

/**
 * Lets the user zoom an element's content by pinch, double tap or trackpad, and drag it while it is enlarged. At its
 * normal size, drags are left to the elements around it. Returns a disposer, which also resets the zoom.
 */
export function makeZoomable(
  box: HTMLElement,
  content: HTMLElement,
  { onTap }: { onTap?: () => void } = {},
): () => void {
  const listeners = new AbortController();
  let zoom: Zoom = UNZOOMED;
  let held: Zoom = UNZOOMED;
  let lastTap = 0;
  let tapTimer: ReturnType<typeof setTimeout> | undefined;

  const show = (next: Zoom, transition = 'none') => {
    zoom = next;
    content.style.transition = transition;
    content.style.transform = `translate(${next.x}px, ${next.y}px) scale(${next.scale})`;
  };
  const sizes = () => {
    const screen = { width: box.offsetWidth, height: box.offsetHeight };
    const picture = content.querySelector('img');
    const natural = picture?.naturalWidth && { width: picture.naturalWidth, height: picture.naturalHeight };
    return [screen, fittedSize(screen, natural || screen)] as const;
  };
  const settled = (next: Zoom) => settle(next, ...sizes());
  const rest = () => show(settled(zoom), '');
  const fromCentre = (clientX: number, clientY: number) => {
    const { left, top, width, height } = box.getBoundingClientRect();
    return [clientX - left - width / 2, clientY - top - height / 2] as const;
  };

  const stopDrags = addDragListener(box, {
    begins: ({ x, y }) => {
      held = zoom;
      // At the edge of an enlarged image, the drag is left to the viewer, which shows the next image.
      const further = { ...zoom, x: zoom.x + Math.sign(x) };
      const isAtEdge = Math.abs(x) > Math.abs(y) && settled(further).x !== further.x;
      return zoom.scale > 1 && !isAtEdge;
    },
    moves: ({ x, y }) => show({ ...held, x: held.x + x, y: held.y + y }),
    ends: rest,
  });

  const stopPinches = addPinchListener(box, {
    moves: ({ clientX, clientY, factor, movedX, movedY }) => {
      const moved = { ...zoom, x: zoom.x + movedX, y: zoom.y + movedY };
      show(zoomBy(moved, factor, fromCentre(clientX, clientY), fullWidthScale(...sizes())));
    },
    ends: rest,
  });

  const tap = ({ clientX, clientY, timeStamp }: MouseEvent) => {
    const double = timeStamp - lastTap < DOUBLE_TAP_MS;
    lastTap = double ? 0 : timeStamp;
    clearTimeout(tapTimer);
    if (!double) {
      if (onTap) tapTimer = setTimeout(onTap, DOUBLE_TAP_MS);
      return;
    }
    const wide = fullWidthScale(...sizes());
    const enlarged = zoomBy(zoom, Math.max(DOUBLE_TAP_SCALE, wide), fromCentre(clientX, clientY), wide);
    zoom = zoom.scale > 1 ? UNZOOMED : enlarged;
    rest();
  };
  // Keep an enlarged image in view when the phone is rotated.
  const resized = new ResizeObserver(() => zoom.scale > 1 && rest());
  resized.observe(box);
  box.addEventListener('click', tap, { signal: listeners.signal });
  return () => {
    clearTimeout(tapTimer);
    stopDrags();
    stopPinches();
    resized.disconnect();
    listeners.abort();
    content.style.transform = '';
  };
}

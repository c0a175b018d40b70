import { addDragListener } from './addDragListener';
import { addPinchListener } from './addPinchListener';
import { fittedSize, fullWidthScale, limitZoom, UNZOOMED, type Zoom, zoomBy } from './zoom';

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
  let zoomAtDragStart: Zoom = UNZOOMED;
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
  const limited = (next: Zoom) => limitZoom(next, ...sizes());
  const moveWithinLimits = () => show(limited(zoom), '');
  const relativeToCentre = (clientX: number, clientY: number) => {
    const { left, top, width, height } = box.getBoundingClientRect();
    return [clientX - left - width / 2, clientY - top - height / 2] as const;
  };

  const removeDragListener = addDragListener(box, {
    onStart: ({ x, y }) => {
      zoomAtDragStart = zoom;
      // At the edge of an enlarged image, the drag is left to the viewer, which shows the next image.
      const further = { ...zoom, x: zoom.x + Math.sign(x) };
      const isAtEdge = Math.abs(x) > Math.abs(y) && limited(further).x !== further.x;
      return zoom.scale > 1 && !isAtEdge;
    },
    onMove: ({ x, y }) => show({ ...zoomAtDragStart, x: zoomAtDragStart.x + x, y: zoomAtDragStart.y + y }),
    onEnd: moveWithinLimits,
  });

  const removePinchListener = addPinchListener(box, {
    onMove: ({ clientX, clientY, factor, movedX, movedY }) => {
      const moved = { ...zoom, x: zoom.x + movedX, y: zoom.y + movedY };
      show(zoomBy(moved, factor, relativeToCentre(clientX, clientY), fullWidthScale(...sizes())));
    },
    onEnd: moveWithinLimits,
  });

  const onClick = ({ clientX, clientY, timeStamp }: MouseEvent) => {
    const double = timeStamp - lastTap < DOUBLE_TAP_MS;
    lastTap = double ? 0 : timeStamp;
    clearTimeout(tapTimer);
    if (!double) {
      if (onTap) tapTimer = setTimeout(onTap, DOUBLE_TAP_MS);
      return;
    }
    const wide = fullWidthScale(...sizes());
    const enlarged = zoomBy(zoom, Math.max(DOUBLE_TAP_SCALE, wide), relativeToCentre(clientX, clientY), wide);
    zoom = zoom.scale > 1 ? UNZOOMED : enlarged;
    moveWithinLimits();
  };
  // Keep an enlarged image in view when the phone is rotated.
  const resized = new ResizeObserver(() => zoom.scale > 1 && moveWithinLimits());
  resized.observe(box);
  box.addEventListener('click', onClick, { signal: listeners.signal });
  return () => {
    clearTimeout(tapTimer);
    removeDragListener();
    removePinchListener();
    resized.disconnect();
    listeners.abort();
    content.style.transform = '';
  };
}

import { addDragListener } from './addDragListener';
import { addPinchListener } from './addPinchListener';
import { fittedSize, fullWidthScale, limitZoom, type Size, UNZOOMED, type Zoom, zoomBy } from './zoom';

const DOUBLE_TAP_MS = 300;
const DOUBLE_TAP_SCALE = 2;

/**
 * Lets the user zoom an element's content by pinch, double tap or trackpad, and drag the content while it is
 * enlarged. At the normal size, the elements around the box handle drags. Returns a disposer, which also
 * resets the zoom.
 */
export function makeZoomable(
  box: HTMLElement,
  content: HTMLElement,
  { onTap }: { onTap?: () => void } = {},
): () => void {
  let zoom: Zoom = UNZOOMED;
  const show = (next: Zoom, transition = 'none') => {
    zoom = next;
    content.style.transition = transition;
    content.style.transform = `translate(${next.x}px, ${next.y}px) scale(${next.scale})`;
  };
  const limited = (next: Zoom) => limitZoom(next, sizeOf(box), fittedImageSize(box, content));
  /**
   * Shows the change with an animation. Without an inline transition, the one from the style sheet applies.
   */
  const showWithinLimits = (next: Zoom) => show(limited(next), '');
  const returnToLimits = () => showWithinLimits(zoom);
  const scaleAtFullWidth = () => fullWidthScale(sizeOf(box), fittedImageSize(box, content));

  let zoomAtDragStart: Zoom = UNZOOMED;
  const removeDragListener = addDragListener(box, {
    onStart: ({ x, y }) => {
      zoomAtDragStart = zoom;
      // At the edge of an enlarged image, leave the drag to the viewer, which shows the next image.
      const next = { ...zoom, x: zoom.x + Math.sign(x) };
      const isAtEdge = Math.abs(x) > Math.abs(y) && limited(next).x !== next.x;
      return zoom.scale > 1 && !isAtEdge;
    },
    onMove: ({ x, y }) => show({ ...zoomAtDragStart, x: zoomAtDragStart.x + x, y: zoomAtDragStart.y + y }),
    onEnd: returnToLimits,
  });

  const removePinchListener = addPinchListener(box, {
    onMove: (pinch) => {
      const moved = { ...zoom, x: zoom.x + pinch.movedX, y: zoom.y + pinch.movedY };
      show(zoomBy(moved, pinch.factor, relativeToCenter(box, pinch), scaleAtFullWidth()));
    },
    onEnd: returnToLimits,
  });

  const zoomInOrOut = (event: MouseEvent) => {
    if (zoom.scale > 1) return showWithinLimits(UNZOOMED);
    const fullWidth = scaleAtFullWidth();
    const factor = Math.max(DOUBLE_TAP_SCALE, fullWidth);
    showWithinLimits(zoomBy(zoom, factor, relativeToCenter(box, event), fullWidth));
  };
  const removeDoubleTapListener = addDoubleTapListener(box, zoomInOrOut, onTap);

  // Keep an enlarged image in view when the phone is rotated.
  const resizeObserver = new ResizeObserver(() => zoom.scale > 1 && returnToLimits());
  resizeObserver.observe(box);
  return () => {
    removeDragListener();
    removePinchListener();
    removeDoubleTapListener();
    resizeObserver.disconnect();
    content.style.transform = '';
  };
}

/**
 * Reports single and double taps. A third quick tap doesn't count as another double tap, because it would
 * undo the zoom.
 */
function addDoubleTapListener(
  box: HTMLElement,
  onDoubleTap: (event: MouseEvent) => void,
  onSingleTap: (() => void) | undefined,
): () => void {
  let lastTapTime = Number.NEGATIVE_INFINITY;
  let singleTapTimer: ReturnType<typeof setTimeout> | undefined;
  const onClick = (event: MouseEvent) => {
    clearTimeout(singleTapTimer);
    const isDoubleTap = event.timeStamp - lastTapTime < DOUBLE_TAP_MS;
    lastTapTime = isDoubleTap ? Number.NEGATIVE_INFINITY : event.timeStamp;
    if (isDoubleTap) onDoubleTap(event);
    else if (onSingleTap) singleTapTimer = setTimeout(onSingleTap, DOUBLE_TAP_MS);
  };
  box.addEventListener('click', onClick);
  return () => {
    clearTimeout(singleTapTimer);
    box.removeEventListener('click', onClick);
  };
}

const sizeOf = (box: HTMLElement): Size => ({ width: box.offsetWidth, height: box.offsetHeight });

function fittedImageSize(box: HTMLElement, content: HTMLElement): Size {
  const image = content.querySelector('img');
  const isLoaded = image !== null && image.naturalWidth > 0;
  if (!isLoaded) return sizeOf(box);
  return fittedSize(sizeOf(box), { width: image.naturalWidth, height: image.naturalHeight });
}

function relativeToCenter(box: HTMLElement, { clientX, clientY }: { clientX: number; clientY: number }) {
  const { left, top, width, height } = box.getBoundingClientRect();
  return { x: clientX - left - width / 2, y: clientY - top - height / 2 };
}

import { followDrags } from './followDrags';
import { followPinch } from './followPinch';
import { fitted, settle, WHOLE, wideScale, type Zoom, zoomBy } from './zoom';

const DOUBLE_TAP = 300;
const ENLARGED = 2;

/**
 * Enlarges an element's content with two fingers, a double tap or a trackpad, and lets one finger or the mouse move
 * what is enlarged. What shows whole leaves one finger to the pages around it. Returns the way to stop, which leaves it
 * whole.
 */
export function followZoom(
  box: HTMLElement,
  content: HTMLElement,
  { onTap }: { onTap?: () => void } = {},
): () => void {
  const listening = new AbortController();
  let zoom: Zoom = WHOLE;
  let held: Zoom = WHOLE;
  let lastTap = 0;
  let tapping: ReturnType<typeof setTimeout> | undefined;

  const show = (next: Zoom, transition = 'none') => {
    zoom = next;
    content.style.transition = transition;
    content.style.transform = `translate(${next.x}px, ${next.y}px) scale(${next.scale})`;
  };
  const sizes = () => {
    const screen = { width: box.offsetWidth, height: box.offsetHeight };
    const picture = content.querySelector('img');
    const natural = picture?.naturalWidth && { width: picture.naturalWidth, height: picture.naturalHeight };
    return [screen, fitted(screen, natural || screen)] as const;
  };
  const settled = (next: Zoom) => settle(next, ...sizes());
  const rest = () => show(settled(zoom), '');
  const fromMiddle = (clientX: number, clientY: number) => {
    const { left, top, width, height } = box.getBoundingClientRect();
    return [clientX - left - width / 2, clientY - top - height / 2] as const;
  };

  const stopDrags = followDrags(box, {
    begins: ({ x, y }) => {
      held = zoom;
      // At its edge an enlarged picture lets go: the next one comes.
      const further = { ...zoom, x: zoom.x + Math.sign(x) };
      const isAtEdge = Math.abs(x) > Math.abs(y) && settled(further).x !== further.x;
      return zoom.scale > 1 && !isAtEdge;
    },
    moves: ({ x, y }) => show({ ...held, x: held.x + x, y: held.y + y }),
    ends: rest,
  });

  const stopPinches = followPinch(box, {
    moves: ({ clientX, clientY, factor, movedX, movedY }) => {
      const moved = { ...zoom, x: zoom.x + movedX, y: zoom.y + movedY };
      show(zoomBy(moved, factor, fromMiddle(clientX, clientY), wideScale(...sizes())));
    },
    ends: rest,
  });

  const tap = ({ clientX, clientY, timeStamp }: MouseEvent) => {
    const double = timeStamp - lastTap < DOUBLE_TAP;
    lastTap = double ? 0 : timeStamp;
    clearTimeout(tapping);
    if (!double) {
      if (onTap) tapping = setTimeout(onTap, DOUBLE_TAP);
      return;
    }
    const wide = wideScale(...sizes());
    const enlarged = zoomBy(zoom, Math.max(ENLARGED, wide), fromMiddle(clientX, clientY), wide);
    zoom = zoom.scale > 1 ? WHOLE : enlarged;
    rest();
  };
  // What is enlarged is still in sight when the phone is turned on its side.
  const resized = new ResizeObserver(() => zoom.scale > 1 && rest());
  resized.observe(box);
  box.addEventListener('click', tap, { signal: listening.signal });
  return () => {
    clearTimeout(tapping);
    stopDrags();
    stopPinches();
    resized.disconnect();
    listening.abort();
    content.style.transform = '';
  };
}

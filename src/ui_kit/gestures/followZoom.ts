import { followDrags } from './followDrags';
import { LARGEST, settle, WHOLE, type Zoom, zoomBy } from './zoom';

const DOUBLE_TAP = 300;
const ENLARGED = 2;

/**
 * Enlarges an element's content with two fingers, a double tap or a trackpad, and lets one finger or the mouse move
 * what is enlarged. What shows whole leaves one finger to the pages around it. Returns the way to stop.
 */
export function followZoom(box: HTMLElement, content: HTMLElement): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let zoom: Zoom = WHOLE;
  let held: Zoom = WHOLE;
  let pinch: { x: number; y: number; apart: number } | undefined;
  let lastTap = 0;
  let resting: ReturnType<typeof setTimeout> | undefined;

  const show = (next: Zoom, transition = 'none') => {
    zoom = next;
    content.style.transition = transition;
    content.style.transform = `translate(${next.x}px, ${next.y}px) scale(${next.scale})`;
  };
  const rest = () => show(settle(zoom, box.offsetWidth, box.offsetHeight), '');
  const fromMiddle = (clientX: number, clientY: number) => {
    const { left, top, width, height } = box.getBoundingClientRect();
    return [clientX - left - width / 2, clientY - top - height / 2] as const;
  };

  const stopDrags = followDrags(box, {
    begins: () => {
      held = zoom;
      return zoom.scale > 1;
    },
    moves: ({ x, y }) => show({ ...held, x: held.x + x, y: held.y + y }),
    ends: rest,
  });

  const read = ({ touches: [a, b] }: TouchEvent) => {
    if (!a || !b) return undefined;
    const [x, y] = fromMiddle((a.clientX + b.clientX) / 2, (a.clientY + b.clientY) / 2);
    return { x, y, apart: Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) };
  };
  const move = (event: TouchEvent) => {
    const now = read(event);
    if (!now || !pinch) return;
    event.preventDefault();
    const moved = { ...zoom, x: zoom.x + now.x - pinch.x, y: zoom.y + now.y - pinch.y };
    show(zoomBy(moved, now.apart / pinch.apart, now.x, now.y));
    pinch = now;
  };
  const end = () => {
    if (pinch) rest();
    pinch = undefined;
  };
  const tap = ({ clientX, clientY, timeStamp }: MouseEvent) => {
    const double = timeStamp - lastTap < DOUBLE_TAP;
    lastTap = double ? 0 : timeStamp;
    if (!double) return;
    zoom = zoom.scale > 1 ? WHOLE : zoomBy(zoom, ENLARGED, ...fromMiddle(clientX, clientY));
    rest();
  };
  const turn = (event: WheelEvent) => {
    // Browsers tell two fingers on a trackpad as a wheel with this key.
    if (!event.ctrlKey) return;
    event.preventDefault();
    const factor = Math.min(Math.exp(-event.deltaY / 100), LARGEST);
    show(zoomBy(zoom, factor, ...fromMiddle(event.clientX, event.clientY)));
    clearTimeout(resting);
    resting = setTimeout(rest, 150);
  };

  box.addEventListener(
    'touchstart',
    (event) => {
      pinch = read(event);
    },
    { signal, passive: true },
  );
  box.addEventListener('touchmove', move, { signal, passive: false });
  box.addEventListener('touchend', end, { signal });
  box.addEventListener('touchcancel', end, { signal });
  box.addEventListener('click', tap, { signal });
  box.addEventListener('wheel', turn, { signal, passive: false });
  return () => {
    stopDrags();
    clearTimeout(resting);
    listening.abort();
  };
}

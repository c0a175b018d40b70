export interface Pinch {
  /** The point between the fingers, relative to the viewport. */
  clientX: number;
  clientY: number;
  /** How much the scale and the point have changed since the last call. */
  factor: number;
  movedX: number;
  movedY: number;
}

interface PinchHandlers {
  onMove(pinch: Pinch): void;
  /** Called when the fingers are lifted or the wheel stops. */
  onEnd?(): void;
  /** Also zooms with the mouse wheel. For elements that don't scroll. */
  handlesWheel?: boolean;
}

/** The `deltaY` for the same change of scale: a pinch on a trackpad reports smaller values than a mouse wheel. */
const TRACKPAD_DELTA = 100;
const WHEEL_DELTA = 577;
const WHEEL_END_MS = 150;

/** Reports pinch gestures on an element, by touch or trackpad. Returns a disposer. */
export function addPinchListener(element: HTMLElement, handlers: PinchHandlers): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  let last: ReturnType<typeof read>;
  let wheelTimer: ReturnType<typeof setTimeout> | undefined;

  const move = (event: TouchEvent) => {
    const now = read(event);
    if (!now || !last) return;
    event.preventDefault();
    const { clientX, clientY, distance } = now;
    handlers.onMove({
      clientX,
      clientY,
      factor: distance / last.distance,
      movedX: clientX - last.clientX,
      movedY: clientY - last.clientY,
    });
    last = now;
  };
  const end = (event: TouchEvent) => {
    if (last && event.touches.length < 2) handlers.onEnd?.();
    last = read(event);
  };
  const onWheel = (event: WheelEvent) => {
    // Browsers report a pinch on a trackpad as a wheel event with `ctrlKey`.
    if (!event.ctrlKey && !handlers.handlesWheel) return;
    event.preventDefault();
    const { clientX, clientY, deltaY, ctrlKey } = event;
    const factor = Math.min(Math.exp(-deltaY / (ctrlKey ? TRACKPAD_DELTA : WHEEL_DELTA)), 3);
    handlers.onMove({ clientX, clientY, factor, movedX: 0, movedY: 0 });
    clearTimeout(wheelTimer);
    wheelTimer = setTimeout(() => handlers.onEnd?.(), WHEEL_END_MS);
  };

  element.addEventListener(
    'touchstart',
    (event) => {
      last = read(event);
    },
    { signal, passive: true },
  );
  element.addEventListener('touchmove', move, { signal, passive: false });
  element.addEventListener('touchend', end, { signal });
  element.addEventListener('touchcancel', end, { signal });
  element.addEventListener('wheel', onWheel, { signal, passive: false });
  return () => {
    clearTimeout(wheelTimer);
    listeners.abort();
  };
}

function read({ touches: [a, b] }: TouchEvent) {
  if (!a || !b) return undefined;
  return {
    clientX: (a.clientX + b.clientX) / 2,
    clientY: (a.clientY + b.clientY) / 2,
    distance: Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) || 1,
  };
}

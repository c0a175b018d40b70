export interface Pinch {
  /** The point between the fingers, relative to the viewport. */
  clientX: number;
  clientY: number;
  /** The change since the last call: the factor by which to zoom, and the movement of the point in pixels. */
  factor: number;
  movedX: number;
  movedY: number;
}

interface PinchHandlers {
  onMove(pinch: Pinch): void;
  /** Called when the fingers are lifted or the wheel stops. */
  onEnd?(): void;
  /** Whether the mouse wheel zooms as well. Set this only for elements that don't scroll. */
  handlesWheel?: boolean;
}

/**
 * A `deltaY` of this size changes the scale by the factor e. The distance for a trackpad is shorter, because a
 * pinch reports smaller values than a wheel.
 */
const TRACKPAD_DISTANCE = 100;
const WHEEL_DISTANCE = 577;
/** A wheel event magnifies by at most this factor. Fast wheels report very large steps. */
const MAX_WHEEL_FACTOR = 3;
/**
 * Browsers don't report the end of a wheel gesture. The gesture counts as ended after this long without an
 * event.
 */
const WHEEL_END_MS = 150;

/** Reports pinch gestures on an element, by touch or trackpad. Returns a disposer. */
export function addPinchListener(element: HTMLElement, handlers: PinchHandlers): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  let lastFingers: ReturnType<typeof locateFingers>;
  let wheelTimer: ReturnType<typeof setTimeout> | undefined;

  const onTouchStart = (event: TouchEvent) => {
    lastFingers = locateFingers(event);
  };
  const onTouchMove = (event: TouchEvent) => {
    const fingers = locateFingers(event);
    if (!fingers || !lastFingers) return;
    event.preventDefault();
    const { clientX, clientY, distance } = fingers;
    handlers.onMove({
      clientX,
      clientY,
      factor: distance / lastFingers.distance,
      movedX: clientX - lastFingers.clientX,
      movedY: clientY - lastFingers.clientY,
    });
    lastFingers = fingers;
  };
  const onTouchEnd = (event: TouchEvent) => {
    if (lastFingers && event.touches.length < 2) handlers.onEnd?.();
    lastFingers = locateFingers(event);
  };
  const onWheel = (event: WheelEvent) => {
    // Browsers report a pinch on a trackpad as a wheel event with `ctrlKey`.
    const isTrackpad = event.ctrlKey;
    if (!isTrackpad && !handlers.handlesWheel) return;
    event.preventDefault();
    const { clientX, clientY, deltaY } = event;
    const factor = Math.exp(-deltaY / (isTrackpad ? TRACKPAD_DISTANCE : WHEEL_DISTANCE));
    handlers.onMove({ clientX, clientY, factor: Math.min(factor, MAX_WHEEL_FACTOR), movedX: 0, movedY: 0 });
    clearTimeout(wheelTimer);
    wheelTimer = setTimeout(() => handlers.onEnd?.(), WHEEL_END_MS);
  };

  element.addEventListener('touchstart', onTouchStart, { signal, passive: true });
  element.addEventListener('touchmove', onTouchMove, { signal, passive: false });
  element.addEventListener('touchend', onTouchEnd, { signal });
  element.addEventListener('touchcancel', onTouchEnd, { signal });
  element.addEventListener('wheel', onWheel, { signal, passive: false });
  return () => {
    clearTimeout(wheelTimer);
    listeners.abort();
  };
}

/** The point between two fingers and their distance. Undefined if fewer than two fingers touch the screen. */
function locateFingers({ touches: [first, second] }: TouchEvent) {
  if (!first || !second) return undefined;
  return {
    clientX: (first.clientX + second.clientX) / 2,
    clientY: (first.clientY + second.clientY) / 2,
    // Avoid a division by zero when the scale is calculated.
    distance: Math.hypot(first.clientX - second.clientX, first.clientY - second.clientY) || 1,
  };
}

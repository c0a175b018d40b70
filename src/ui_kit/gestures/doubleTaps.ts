/** A second tap within this time began before the user could see what the first one did. */
const DOUBLE_TAP_MS = 200;
/** In pixels. The two halves of a double tap are at most this far apart. */
const MAX_DISTANCE = 30;

/** What a tap is meant for: the touched control, or else the page, sheet or section around it. */
const tapTargetOf = (touched: Element | null) =>
  touched?.closest('button, a, input, textarea, [role], [data-route]') ?? null;

interface Tap {
  x: number;
  y: number;
  time: number;
  tapTarget: Element | null;
}

let last: Tap = { x: 0, y: 0, time: Number.NEGATIVE_INFINITY, tapTarget: null };
let current = last;
let isSecond = false;
/** Whether the latest tap is the second half of a double tap but has hit something else than the first. */
let isStray = false;

/** Whether the latest tap is the second half of a double tap. */
export const isSecondHalf = (): boolean => isSecond;

/** Call this when a layer opens or closes. Until the user can see that, another tap still counts as a double tap. */
export function extendDoubleTap(): void {
  const tap = last;
  tap.time = Number.POSITIVE_INFINITY;
  // Wait until the browser has painted the change.
  requestAnimationFrame(() =>
    setTimeout(() => {
      tap.time = performance.now();
    }),
  );
}

/** Holding Enter would otherwise click repeatedly, and confirm the dialog that the first click has opened. */
function ignoreKeyRepeat(event: KeyboardEvent): void {
  if (event.repeat && event.key === 'Enter' && (event.target as Element).closest('button, a'))
    event.preventDefault();
}

/**
 * Suppresses the second half of a double tap if it hits something else than the first, such as a page that has just
 * opened. Touch events still get through, so that a drag can start at once. Returns a disposer.
 */
export function guardDoubleTaps(): () => void {
  const listeners = new AbortController();
  const listen = (event: MouseEvent) => {
    // A click by keyboard has no pointer events before it.
    if (event.type === 'click' && event.detail === 0) isSecond = isStray = false;
    if (event.type === 'pointerdown') {
      const { x, y, timeStamp: time, target } = event;
      current = { x, y, time, tapTarget: tapTargetOf(target as Element) };
      isSecond = time - last.time < DOUBLE_TAP_MS && Math.hypot(x - last.x, y - last.y) < MAX_DISTANCE;
      isStray =
        isSecond &&
        current.tapTarget !== last.tapTarget &&
        // If the first target is still in place, the user is quickly tapping different keys, as on a keypad.
        tapTargetOf(document.elementFromPoint(last.x, last.y)) !== last.tapTarget;
    }
    if (isStray) {
      event.stopPropagation();
      // Don't move the focus or toggle a checkbox either.
      if (event.type !== 'pointerdown') event.preventDefault();
    } else if (event.type === 'click') last = { ...current, time: event.timeStamp };
  };
  for (const type of ['pointerdown', 'mousedown', 'click'] as const) {
    addEventListener(type, listen, { capture: true, signal: listeners.signal });
  }
  addEventListener('keydown', ignoreKeyRepeat, { capture: true, signal: listeners.signal });
  return () => listeners.abort();
}

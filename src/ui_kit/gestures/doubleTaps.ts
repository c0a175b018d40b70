/** Two taps count as a double tap if they are closer together than this, in time and on the screen. */
const DOUBLE_TAP_MS = 200;
const DOUBLE_TAP_DISTANCE_PX = 30;

interface Tap {
  x: number;
  y: number;
  time: number;
  target: Element | null;
}

/**
 * A "stray" tap is the second tap of a double tap, but hits an element that wasn't there during the first
 * one. For example, the first tap opens a page, and the second one hits a button on that page.
 */
type TapKind = 'single' | 'double' | 'stray';

let previousTap: Tap = { x: 0, y: 0, time: Number.NEGATIVE_INFINITY, target: null };
let currentTap = previousTap;
let currentKind: TapKind = 'single';

/** Whether the current tap is the second one of a double tap. */
export const isSecondTap = (): boolean => currentKind !== 'single';

/** The touched control, or the page, sheet or section around it. */
const findTarget = (touched: Element | null) =>
  touched?.closest('button, a, input, textarea, [role], [data-route]') ?? null;

const isTargetStillThere = ({ x, y, target }: Tap) => findTarget(document.elementFromPoint(x, y)) === target;

/**
 * Call this when a layer opens or closes. `DOUBLE_TAP_MS` then counts from when the browser has painted the
 * change, because the user can't react to the change before that.
 */
export function restartDoubleTapTime(): void {
  const tap = previousTap;
  tap.time = Number.POSITIVE_INFINITY;
  requestAnimationFrame(() => {
    const onPainted = () => {
      tap.time = performance.now();
    };
    setTimeout(onPainted);
  });
}

function classify(tap: Tap): TapKind {
  const distance = Math.hypot(tap.x - previousTap.x, tap.y - previousTap.y);
  const isDoubleTap = tap.time - previousTap.time < DOUBLE_TAP_MS && distance < DOUBLE_TAP_DISTANCE_PX;
  if (!isDoubleTap) return 'single';
  // If the first target is still there, the user is quickly tapping two neighbouring buttons, as on a keypad.
  return tap.target === previousTap.target || isTargetStillThere(previousTap) ? 'double' : 'stray';
}

/** Suppresses stray taps, but not their touch events, which may start a drag. Returns a disposer. */
export function suppressStrayTaps(): () => void {
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  const suppressIfStray = (event: MouseEvent) => {
    if (currentKind !== 'stray') return;
    event.stopPropagation();
    // Keeps the tap from moving the focus or toggling a checkbox.
    event.preventDefault();
  };
  const onPointerDown = (event: PointerEvent) => {
    const { x, y, timeStamp: time, target } = event;
    currentTap = { x, y, time, target: findTarget(target as Element) };
    currentKind = classify(currentTap);
    if (currentKind === 'stray') event.stopPropagation();
  };
  const onClick = (event: MouseEvent) => {
    const isKeyboardClick = event.detail === 0;
    if (isKeyboardClick) currentKind = 'single';
    suppressIfStray(event);
    if (currentKind !== 'stray') previousTap = { ...currentTap, time: event.timeStamp };
  };
  /** While Enter is held down, browsers keep clicking. That would confirm a dialog that has just opened. */
  const ignoreRepeatedEnter = (event: KeyboardEvent) => {
    const isOnButton = (event.target as Element).closest('button, a') !== null;
    if (event.repeat && event.key === 'Enter' && isOnButton) event.preventDefault();
  };
  addEventListener('pointerdown', onPointerDown, options);
  addEventListener('mousedown', suppressIfStray, options);
  addEventListener('click', onClick, options);
  addEventListener('keydown', ignoreRepeatedEnter, options);
  return () => listeners.abort();
}

/** Two taps count as a double tap if they are closer together than this, in time and on the screen. */
const DOUBLE_TAP_MS = 200;
const DOUBLE_TAP_DISTANCE_PX = 30;

interface Tap {
  x: number;
  y: number;
  target: Element | null;
}

/**
 * A "stray" tap is the second tap of a double tap, but hits a different element because the first one has
 * opened or closed something. For example, the first tap opens a page, and the second one hits a button on
 * that page.
 */
type TapKind = 'single' | 'double' | 'stray';

/** The tap whose events are being handled. It stays the current one until the next tap. */
let currentTap: Tap = { x: 0, y: 0, target: null };
let currentKind: TapKind = 'single';
/** The latest tap that has caused a click. */
let previousTap = currentTap;
/** Until this time, another tap near `previousTap` counts as the second one of a double tap. */
let doubleTapDeadline = Number.NEGATIVE_INFINITY;

/** Whether the current tap is the second one of a double tap. */
export const isSecondTap = (): boolean => currentKind !== 'single';

/**
 * Call this when a tap replaces what is under the finger, for example by opening a layer. A tap right after
 * the change still counts as the second one of a double tap, because the user can't react that fast.
 */
export function restartDoubleTapTime(): void {
  const tap = previousTap;
  // The time starts when the user can see the change. Until then, there is no deadline.
  doubleTapDeadline = Number.POSITIVE_INFINITY;
  const onPainted = () => {
    if (tap === previousTap) doubleTapDeadline = performance.now() + DOUBLE_TAP_MS;
  };
  requestAnimationFrame(() => setTimeout(onPainted));
}

/**
 * Suppresses the second tap of a double tap if the first one has opened or closed something under the finger.
 * Also suppresses the clicks that browsers repeat while Enter is held down. Returns a disposer.
 */
export function suppressAccidentalClicks(): () => void {
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  addEventListener('pointerdown', onPointerDown, options);
  addEventListener('mousedown', suppressIfStray, options);
  addEventListener('click', onClick, options);
  addEventListener('keydown', ignoreRepeatedEnter, options);
  return () => listeners.abort();
}

function onPointerDown(event: PointerEvent): void {
  const { x, y, target } = event;
  currentTap = { x, y, target: findControl(target as Element) };
  currentKind = classify(currentTap, event.timeStamp);
  // Stop only the pointer event. The touch events must still arrive, because they may start a drag.
  if (currentKind === 'stray') event.stopPropagation();
}

function onClick(event: MouseEvent): void {
  const isKeyboardClick = event.detail === 0;
  if (isKeyboardClick) currentKind = 'single';
  suppressIfStray(event);
  if (currentKind === 'stray') return;
  previousTap = currentTap;
  doubleTapDeadline = event.timeStamp + DOUBLE_TAP_MS;
}

function suppressIfStray(event: MouseEvent): void {
  if (currentKind !== 'stray') return;
  event.stopPropagation();
  // Keeps the tap from moving the focus or toggling a checkbox.
  event.preventDefault();
}

/** Browsers repeat the click while Enter is held down, which could confirm a dialog that has just opened. */
function ignoreRepeatedEnter(event: KeyboardEvent): void {
  const isOnButton = (event.target as Element).closest('button, a') !== null;
  if (event.repeat && event.key === 'Enter' && isOnButton) event.preventDefault();
}

function classify(tap: Tap, time: number): TapKind {
  const distance = Math.hypot(tap.x - previousTap.x, tap.y - previousTap.y);
  const isDoubleTap = time < doubleTapDeadline && distance < DOUBLE_TAP_DISTANCE_PX;
  if (!isDoubleTap) return 'single';
  // If the control under the first tap is still there, the user meant both taps, for example on two keys of a
  // keypad.
  return tap.target === previousTap.target || isTargetStillThere(previousTap) ? 'double' : 'stray';
}

const isTargetStillThere = ({ x, y, target }: Tap) => findControl(document.elementFromPoint(x, y)) === target;

/** Returns the touched control, or the page, sheet or section around the touched element. */
const findControl = (touched: Element | null) =>
  touched?.closest('button, a, input, textarea, [role], [data-route]') ?? null;

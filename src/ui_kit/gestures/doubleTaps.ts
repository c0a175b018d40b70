/** Two taps count as a double tap if they are closer together than this, in time and on the screen. */
const DOUBLE_TAP_MS = 200;
const DOUBLE_TAP_DISTANCE_PX = 30;

/**
 * A "stray" tap is the second tap of a double tap, but hits a different element because the first one has
 * opened or closed something. For example, the first tap opens a page, and the second one hits a button on
 * that page.
 */
type TapKind = 'single' | 'double' | 'stray';

interface Touch {
  x: number;
  y: number;
  /** The control below the finger. */
  target: Element | null;
}

interface Tap extends Touch {
  kind: TapKind;
  /**
   * Until this time, another tap nearby counts as the second one of a double tap. 0 unless the tap has caused
   * a click.
   */
  doubleTapDeadline: number;
}

/** The tap whose events are being handled. It stays the current one until the next tap. */
let currentTap: Tap = { x: 0, y: 0, target: null, kind: 'single', doubleTapDeadline: 0 };
/** The latest tap that has caused a click. */
let clickedTap = currentTap;

/** Whether the current tap is the second one of a double tap. */
export const isSecondTap = (): boolean => currentTap.kind !== 'single';

/**
 * Call this when a tap replaces what is under the finger, for example by opening a layer. A tap right after
 * the change still counts as the second one of a double tap, because the user can't react that fast.
 */
export function restartDoubleTapTime(): void {
  const tap = clickedTap;
  // The time starts when the user can see the change. Until then, there is no deadline.
  tap.doubleTapDeadline = Number.POSITIVE_INFINITY;
  const onPainted = () => {
    tap.doubleTapDeadline = performance.now() + DOUBLE_TAP_MS;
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
  const touch = { x: event.x, y: event.y, target: findControl(event.target as Element) };
  const kind = classify(touch, event.timeStamp);
  currentTap = { ...touch, kind, doubleTapDeadline: 0 };
  // Stop only the pointer event. The touch events must still arrive, because they may start a drag.
  if (kind === 'stray') event.stopPropagation();
}

function onClick(event: MouseEvent): void {
  const isKeyboardClick = event.detail === 0;
  if (isKeyboardClick) currentTap.kind = 'single';
  suppressIfStray(event);
  if (currentTap.kind === 'stray') return;
  clickedTap = currentTap;
  clickedTap.doubleTapDeadline = event.timeStamp + DOUBLE_TAP_MS;
}

function suppressIfStray(event: MouseEvent): void {
  if (currentTap.kind !== 'stray') return;
  event.stopPropagation();
  // Keeps the tap from moving the focus or toggling a checkbox.
  event.preventDefault();
}

/** Browsers repeat the click while Enter is held down, which could confirm a dialog that has just opened. */
function ignoreRepeatedEnter(event: KeyboardEvent): void {
  const isOnButton = (event.target as Element).closest('button, a') !== null;
  if (event.repeat && event.key === 'Enter' && isOnButton) event.preventDefault();
}

function classify({ x, y, target }: Touch, time: number): TapKind {
  const distance = Math.hypot(x - clickedTap.x, y - clickedTap.y);
  const isDoubleTap = time < clickedTap.doubleTapDeadline && distance < DOUBLE_TAP_DISTANCE_PX;
  if (!isDoubleTap) return 'single';
  // If the control under the first tap is still there, the user meant both taps, for example on two keys of a
  // keypad.
  return target === clickedTap.target || isTargetStillThere(clickedTap) ? 'double' : 'stray';
}

const isTargetStillThere = ({ x, y, target }: Touch) =>
  findControl(document.elementFromPoint(x, y)) === target;

/** Returns the touched control, or the page, sheet or section around the touched element. */
const findControl = (touched: Element | null) =>
  touched?.closest('button, a, input, textarea, [role], [data-route]') ?? null;

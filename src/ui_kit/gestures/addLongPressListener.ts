const LONG_PRESS_MS = 500;
/** A finger that moves further than this is dragging or scrolling. */
const TOUCH_SLOP_PX = 8;

interface LongPressHandlers {
  /** Can return false to ignore the press. */
  onLongPress(down: PointerEvent): unknown;
  /** `isLifted` is false if the press was interrupted. */
  onEnd?(isLifted: boolean): void;
}

/**
 * The state of the latest press. It is "reporting" during `onLongPress`, and stays "released" after a long
 * press until the next press begins.
 */
type PressState = 'idle' | 'pressed' | 'reporting' | 'held' | 'released';

/** Reports long presses on an element. Returns a disposer. */
export function addLongPressListener(
  element: HTMLElement,
  { onLongPress, onEnd }: LongPressHandlers,
): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  let state: PressState = 'idle';
  let down: PointerEvent | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const startLongPress = () => {
    clearTimeout(timer);
    state = 'reporting';
    const isAccepted = onLongPress(down!) !== false;
    state = isAccepted ? 'held' : 'pressed';
  };
  const endPress = (isLifted: boolean) => {
    clearTimeout(timer);
    down = undefined;
    if (state === 'pressed') state = 'idle';
    if (state !== 'held') return;
    state = 'released';
    onEnd?.(isLifted);
  };
  const wasLongPress = () => state === 'held' || state === 'released';

  const onPointerDown = (event: PointerEvent) => {
    // A second touch, for example by the palm of the hand, doesn't end the long press.
    if (state === 'held' && !event.isPrimary) return;
    endPress(false);
    state = 'idle';
    if (event.button !== 0 || !event.isPrimary) return;
    state = 'pressed';
    down = event;
    timer = setTimeout(startLongPress, LONG_PRESS_MS);
  };
  const onPointerMove = ({ pointerId, x, y }: PointerEvent) => {
    if (state !== 'pressed' || pointerId !== down?.pointerId) return;
    if (Math.hypot(x - down.x, y - down.y) > TOUCH_SLOP_PX) endPress(false);
  };
  const onPointerEnd = ({ pointerId, type }: PointerEvent) => {
    if (pointerId === down?.pointerId) endPress(type === 'pointerup');
  };
  element.addEventListener('pointerdown', onPointerDown, { signal, passive: true });
  // Listen on `window`, because the mouse may leave the element before it is released.
  window.addEventListener('pointermove', onPointerMove, { signal, passive: true });
  window.addEventListener('pointerup', onPointerEnd, { signal, passive: true });
  window.addEventListener('pointercancel', onPointerEnd, { signal, passive: true });

  // During a long press, moving the finger must neither scroll the page nor start a drag.
  const onTouchMove = (event: TouchEvent) => {
    if (state === 'held') event.preventDefault();
  };
  element.addEventListener('touchmove', onTouchMove, { signal, capture: true, passive: false });

  // Many phones also send `contextmenu` for a long press, some only at its end. Report the press only once,
  // and don't open the browser's menu.
  const onContextMenu = (event: PointerEvent) => {
    if (event.pointerType === 'mouse') return;
    if (state === 'pressed') startLongPress();
    // In the state "reporting", the event comes from `onLongPress` itself, as in `openMenuOnLongPress`.
    if (!wasLongPress()) return;
    swallow(event);
    // The browser has selected the word under the finger.
    getSelection()?.empty();
  };
  element.addEventListener('contextmenu', onContextMenu, { signal, capture: true });

  // After a long press, lifting the finger must not move the focus, because that would close the keyboard.
  const onMouseDown = (event: MouseEvent) => {
    if (wasLongPress()) event.preventDefault();
  };
  element.addEventListener('mousedown', onMouseDown, { signal });

  const onClick = (event: MouseEvent) => {
    const isKeyboardClick = event.detail === 0;
    if (wasLongPress() && !isKeyboardClick) swallow(event);
  };
  element.addEventListener('click', onClick, { signal, capture: true });

  return () => {
    endPress(false);
    listeners.abort();
  };
}

function swallow(event: Event): void {
  event.stopPropagation();
  event.preventDefault();
}

/** Dispatches a `contextmenu` event on a long press, as browsers do for a right click. Returns a disposer. */
export const openMenuOnLongPress = (element: HTMLElement): (() => void) =>
  addLongPressListener(element, {
    onLongPress: ({ pointerType, clientX, clientY, target }) => {
      if (pointerType === 'mouse') return false;
      const options = { pointerType, clientX, clientY, bubbles: true, cancelable: true };
      const wasHandled = !target!.dispatchEvent(new PointerEvent('contextmenu', options));
      return wasHandled;
    },
  });

const LONG_PRESS_MS = 500;
/** In pixels. A finger that moves further is dragging or scrolling. */
const TOUCH_SLOP = 8;

/**
 * Reports long presses on an element. `onLongPress` gets the `pointerdown` event and can return false to ignore the
 * press. `onEnd` is told whether the finger was lifted or the press was interrupted. Returns a disposer.
 */
export function addLongPressListener(
  element: HTMLElement,
  onLongPress: (down: PointerEvent) => unknown,
  onEnd?: (isLifted: boolean) => void,
): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The start of the current press. Undefined once the finger is lifted or moves away. */
  let down: PointerEvent | undefined;
  let isHeld = false;
  let wasHeld = false;

  const hold = () => {
    clearTimeout(timer);
    // Set this first: `onLongPress` may dispatch a `contextmenu` event, which would start another long press below.
    isHeld = true;
    isHeld = onLongPress(down!) !== false;
    wasHeld = isHeld;
  };
  const stop = (event?: Event) => {
    clearTimeout(timer);
    down = undefined;
    if (isHeld) onEnd?.(event?.type === 'pointerup');
    isHeld = false;
  };
  element.addEventListener(
    'pointerdown',
    (event) => {
      // A second touch, for example by the palm, doesn't end the long press.
      if (isHeld && !event.isPrimary) return;
      stop();
      wasHeld = false;
      if (event.button !== 0 || !event.isPrimary) return;
      down = event;
      timer = setTimeout(hold, LONG_PRESS_MS);
    },
    { signal, passive: true },
  );
  const follow = (event: PointerEvent) => {
    if (!down || event.pointerId !== down.pointerId) return;
    if (event.type !== 'pointermove') stop(event);
    else if (!isHeld && Math.hypot(event.x - down.x, event.y - down.y) > TOUCH_SLOP) stop();
  };
  // Listen on `window`, because the mouse may leave the element before it is released.
  for (const type of ['pointermove', 'pointerup', 'pointercancel'] as const) {
    window.addEventListener(type, follow, { signal, passive: true });
  }
  // During a long press, moving the finger must neither scroll the page nor start a drag.
  element.addEventListener('touchmove', (event) => isHeld && event.preventDefault(), {
    signal,
    capture: true,
    passive: false,
  });
  // Many phones also send `contextmenu` for a long press, some only at its end. Count the press once, and don't open
  // the browser's menu.
  element.addEventListener(
    'contextmenu',
    (event) => {
      if (event.pointerType === 'mouse') return;
      if (down && !isHeld) hold();
      if (!wasHeld) return;
      swallow(event);
      // The browser has selected the word under the finger.
      getSelection()?.empty();
    },
    { signal, capture: true },
  );
  // After a long press, lifting the finger must not move the focus, because that would close the keyboard.
  element.addEventListener('mousedown', (event) => wasHeld && event.preventDefault(), { signal });
  // Suppress the click that follows a long press, but not clicks by keyboard, whose `detail` is 0.
  element.addEventListener('click', (event) => wasHeld && event.detail > 0 && swallow(event), {
    signal,
    capture: true,
  });
  return () => {
    stop();
    listeners.abort();
  };
}

function swallow(event: Event): void {
  event.stopPropagation();
  event.preventDefault();
}

/** Sends a `contextmenu` event on a long press, like a right click with the mouse. Returns a disposer. */
export const openMenuOnLongPress = (element: HTMLElement): (() => void) =>
  addLongPressListener(element, ({ pointerType, clientX, clientY, target }) => {
    if (pointerType === 'mouse') return false;
    const options = { pointerType, clientX, clientY, bubbles: true, cancelable: true };
    return !target!.dispatchEvent(new PointerEvent('contextmenu', options));
  });

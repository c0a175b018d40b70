const LONG_PRESS = 500;
/** Moved further than this (in pixels), a finger does something else. */
const TOUCH_SLOP = 8;

/**
 * Tells when a long press on an element begins, with how the finger came down, and when it ends: lifted, or taken away
 * by something else. Where `begins` answers false there is nothing to hold. Returns the way to stop.
 */
export function followLongPress(
  element: HTMLElement,
  begins: (down: PointerEvent) => unknown,
  ends?: (isLifted: boolean) => void,
): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** As long as the finger rests, or holds something. */
  let down: PointerEvent | undefined;
  let isHeld = false;
  let wasHeld = false;

  const hold = () => {
    clearTimeout(timer);
    // From here on: `begins` may ask for a menu by the same event as a phone.
    isHeld = true;
    isHeld = begins(down!) !== false;
    wasHeld = isHeld;
  };
  const stop = (event?: Event) => {
    clearTimeout(timer);
    down = undefined;
    if (isHeld) ends?.(event?.type === 'pointerup');
    isHeld = false;
  };
  element.addEventListener(
    'pointerdown',
    (event) => {
      // The palm doesn't let go of what a finger holds.
      if (isHeld && !event.isPrimary) return;
      stop();
      wasHeld = false;
      if (event.button !== 0 || !event.isPrimary) return;
      down = event;
      timer = setTimeout(hold, LONG_PRESS);
    },
    { signal, passive: true },
  );
  const follow = (event: PointerEvent) => {
    if (!down || event.pointerId !== down.pointerId) return;
    if (event.type !== 'pointermove') stop(event);
    else if (!isHeld && Math.hypot(event.x - down.x, event.y - down.y) > TOUCH_SLOP) stop();
  };
  // A mouse may have left the element before it moved there.
  for (const type of ['pointermove', 'pointerup', 'pointercancel'] as const) {
    window.addEventListener(type, follow, { signal, passive: true });
  }
  // What a finger holds isn't dragged as well, nor does the page scroll: something may lie over it by now.
  element.addEventListener('touchmove', (event) => isHeld && event.preventDefault(), {
    signal,
    capture: true,
    passive: false,
  });
  // Many phones tell of the long press themselves, some only at its end. It counts once, and opens no menu of theirs.
  element.addEventListener(
    'contextmenu',
    (event) => {
      if (event.pointerType === 'mouse') return;
      if (down && !isHeld) hold();
      if (!wasHeld) return;
      swallow(event);
      // The phone has marked the word under the finger.
      getSelection()?.empty();
    },
    { signal, capture: true },
  );
  // Lifting the finger is no tap, nor does it take the focus, and with it the phone's keyboard, away from a text.
  element.addEventListener('mousedown', (event) => wasHeld && event.preventDefault(), { signal });
  // A key's click counts none.
  element.addEventListener('click', (event) => wasHeld && event.detail > 0 && swallow(event), {
    signal,
    capture: true,
  });
  return () => {
    stop();
    listening.abort();
  };
}

function swallow(event: Event): void {
  event.stopPropagation();
  event.preventDefault();
}

/**
 * A finger that rests on something within an element asks for its menu, as a mouse does with its other button. Returns
 * the way to stop.
 */
export const openMenuOnLongPress = (element: HTMLElement): (() => void) =>
  followLongPress(element, ({ pointerType, clientX, clientY, target }) => {
    if (pointerType === 'mouse') return false;
    const rest = { pointerType, clientX, clientY, bubbles: true, cancelable: true };
    return !target!.dispatchEvent(new PointerEvent('contextmenu', rest));
  });

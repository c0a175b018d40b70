const LONG_PRESS = 500;
/** Moved further than this (in pixels), a finger does something else. */
const TOUCH_SLOP = 8;

/**
 * Tells when a long press on an element begins, with how the finger came down, and when it ends: lifted, or taken away
 * by something else. Returns the way to stop.
 */
export function followLongPress(
  element: HTMLElement,
  begins: (down: PointerEvent) => void,
  ends?: (isLifted: boolean) => void,
): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let holding: ReturnType<typeof setTimeout> | undefined;
  let start: PointerEvent | undefined;
  let isHeld = false;
  let wasHeld = false;

  const stop = (event?: Event) => {
    clearTimeout(holding);
    if (isHeld) ends?.(event?.type === 'pointerup');
    isHeld = false;
  };
  element.addEventListener(
    'pointerdown',
    (down) => {
      stop();
      wasHeld = false;
      if (down.button !== 0 || !down.isPrimary) return;
      start = down;
      holding = setTimeout(() => {
        isHeld = true;
        wasHeld = true;
        begins(down);
      }, LONG_PRESS);
    },
    { signal },
  );
  const follow = (event: PointerEvent) => {
    if (!start || event.pointerId !== start.pointerId) return;
    if (event.type !== 'pointermove') stop(event);
    else if (!isHeld && Math.hypot(event.x - start.x, event.y - start.y) > TOUCH_SLOP) stop();
  };
  // A mouse may have left the element before it moved there.
  for (const type of ['pointermove', 'pointerup', 'pointercancel'] as const) {
    window.addEventListener(type, follow, { signal });
  }
  // A phone's own menu for pictures must not open, and lifting the finger is no tap.
  element.addEventListener('contextmenu', (event) => event.preventDefault(), { signal });
  element.addEventListener(
    'click',
    (event) => {
      // A key's click counts none.
      if (!wasHeld || event.detail === 0) return;
      event.stopPropagation();
      event.preventDefault();
    },
    { signal, capture: true },
  );
  return () => {
    stop();
    listening.abort();
  };
}

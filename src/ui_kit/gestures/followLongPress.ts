const LONG_PRESS = 500;
/** Moved further than this (in pixels), a finger does something else. */
const TOUCH_SLOP = 8;

/** Tells when a long press on an element begins, and when the finger is lifted after that. Returns the way to stop. */
export function followLongPress(
  element: HTMLElement,
  begins: (spot: { x: number; y: number }) => void,
  ends?: () => void,
): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let holding: ReturnType<typeof setTimeout> | undefined;
  let start = { x: 0, y: 0 };
  let isHeld = false;
  let wasHeld = false;

  const stop = () => {
    clearTimeout(holding);
    if (isHeld) ends?.();
    isHeld = false;
  };
  element.addEventListener(
    'pointerdown',
    ({ clientX: x, clientY: y, button, isPrimary }) => {
      stop();
      wasHeld = false;
      if (button !== 0 || !isPrimary) return;
      start = { x, y };
      holding = setTimeout(() => {
        isHeld = true;
        wasHeld = true;
        begins(start);
      }, LONG_PRESS);
    },
    { signal },
  );
  element.addEventListener(
    'pointermove',
    ({ clientX: x, clientY: y }) => {
      if (!isHeld && Math.hypot(x - start.x, y - start.y) > TOUCH_SLOP) stop();
    },
    { signal },
  );
  element.addEventListener('pointerup', stop, { signal });
  element.addEventListener('pointercancel', stop, { signal });
  // A phone's own menu for pictures must not open, and lifting the finger is no tap.
  element.addEventListener('contextmenu', (event) => event.preventDefault(), { signal });
  element.addEventListener(
    'click',
    (event) => {
      if (!wasHeld) return;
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

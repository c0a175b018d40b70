/** In ms: a little after phones tell of it themselves. */
const LONG_PRESS = 600;
const TOUCH_SLOP = 8;

/**
 * A long press asks for a menu. Phones say so by a `contextmenu` event; on other touch screens it is made here.
 * Lifting that finger is then no tap. Returns the way to stop.
 */
export function openMenuOnLongPress(element: HTMLElement): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hasRested = false;
  let start = { x: 0, y: 0 };
  const stop = () => clearTimeout(timer);
  element.addEventListener(
    'pointerdown',
    ({ pointerType, isPrimary, clientX: x, clientY: y, target }) => {
      stop();
      hasRested = false;
      if (pointerType !== 'touch' || !isPrimary) return;
      start = { x, y };
      timer = setTimeout(() => {
        hasRested = true;
        const rest = { pointerType, clientX: x, clientY: y, bubbles: true, cancelable: true };
        target!.dispatchEvent(new PointerEvent('contextmenu', rest));
      }, LONG_PRESS);
    },
    { signal, passive: true },
  );
  element.addEventListener(
    'pointermove',
    ({ clientX, clientY }) => {
      if (Math.hypot(clientX - start.x, clientY - start.y) > TOUCH_SLOP) stop();
    },
    { signal, passive: true },
  );
  for (const end of ['pointerup', 'pointercancel', 'contextmenu'] as const) {
    element.addEventListener(end, stop, { signal, passive: true });
  }
  // Nor does it take the focus, and with it the phone's keyboard, away from a text.
  element.addEventListener('mousedown', (event) => hasRested && event.preventDefault(), { signal });
  element.addEventListener(
    'click',
    (event) => {
      if (!hasRested) return;
      hasRested = false;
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

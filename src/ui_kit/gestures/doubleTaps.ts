/** In ms: a tap that follows so soon was begun before anybody saw what the last one did. */
const QUICK = 200;
/** In pixels: as far as the two taps of a finger are apart. */
const NEAR = 30;

/** What a tap can mean: a control, or else the page, sheet or part of it around the finger. */
const meantBy = (touched: Element | null) =>
  touched?.closest('button, a, input, textarea, [role], [data-route]') ?? null;

interface Tap {
  x: number;
  y: number;
  time: number;
  meant: Element | null;
}

let last: Tap = { x: 0, y: 0, time: Number.NEGATIVE_INFINITY, meant: null };
let finger = last;
let isSecond = false;
/** The second half of a double tap that would press something else. */
let isBlind = false;

/** Whether the latest tap is the second half of a double one. */
export const isSecondHalf = (): boolean => isSecond;

/** What the last tap has opened or closed is only there now: whoever tapped again meanwhile hasn't seen it either. */
export function noteChange(): void {
  const tap = last;
  tap.time = Number.POSITIVE_INFINITY;
  // A slow phone takes its time to draw it.
  requestAnimationFrame(() =>
    setTimeout(() => {
      tap.time = performance.now();
    }),
  );
}

/** The browser presses a button again and again while the Enter key is held: it would answer what it has just asked. */
function pressOnce(event: KeyboardEvent): void {
  if (event.repeat && event.key === 'Enter' && (event.target as Element).closest('button, a'))
    event.preventDefault();
}

/**
 * The second half of a double tap means what the first one has pressed: not what has come up there since, nor what was
 * below. Drags may begin at once, and whoever heard a finger come down hears it leave. Returns the way to stop.
 */
export function guardDoubleTaps(): () => void {
  const listening = new AbortController();
  const listen = (event: MouseEvent) => {
    // A key's click has no finger.
    if (event.type === 'click' && event.detail === 0) isSecond = isBlind = false;
    if (event.type === 'pointerdown') {
      const { x, y, timeStamp: time, target } = event;
      finger = { x, y, time, meant: meantBy(target as Element) };
      isSecond = time - last.time < QUICK && Math.hypot(x - last.x, y - last.y) < NEAR;
      isBlind =
        isSecond &&
        finger.meant !== last.meant &&
        // Where the last key is still in its place, a finger beside it only types on in haste.
        meantBy(document.elementFromPoint(last.x, last.y)) !== last.meant;
    }
    if (isBlind) {
      event.stopPropagation();
      // Nor does it take the focus, or check a box.
      if (event.type !== 'pointerdown') event.preventDefault();
    } else if (event.type === 'click') last = { ...finger, time: event.timeStamp };
  };
  for (const type of ['pointerdown', 'mousedown', 'click'] as const) {
    addEventListener(type, listen, { capture: true, signal: listening.signal });
  }
  addEventListener('keydown', pressOnce, { capture: true, signal: listening.signal });
  return () => listening.abort();
}

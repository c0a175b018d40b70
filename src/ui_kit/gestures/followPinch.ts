export interface Pinch {
  /** The point between the fingers, on the screen. */
  clientX: number;
  clientY: number;
  /** What has changed since the last time. */
  factor: number;
  movedX: number;
  movedY: number;
}

interface PinchHandlers {
  moves(pinch: Pinch): void;
  /** The fingers are gone, or the wheel rests. */
  ends?(): void;
  /** A mouse's wheel enlarges, too: there is nothing to scroll. */
  takesWheel?: boolean;
}

/** How far a trackpad's fingers and a mouse's wheel have to go for the same growth. */
const PAD = 100;
const WHEEL = 577;
const WHEEL_RESTS = 150;

/** Tells of two fingers that pull an element's content apart, on the screen or a trackpad. Returns the way to stop. */
export function followPinch(element: HTMLElement, handlers: PinchHandlers): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let before: ReturnType<typeof read>;
  let resting: ReturnType<typeof setTimeout> | undefined;

  const move = (event: TouchEvent) => {
    const now = read(event);
    if (!now || !before) return;
    event.preventDefault();
    const { clientX, clientY, apart } = now;
    handlers.moves({
      clientX,
      clientY,
      factor: apart / before.apart,
      movedX: clientX - before.clientX,
      movedY: clientY - before.clientY,
    });
    before = now;
  };
  const end = (event: TouchEvent) => {
    if (before && event.touches.length < 2) handlers.ends?.();
    before = read(event);
  };
  const turn = (event: WheelEvent) => {
    // Browsers tell two fingers on a trackpad as a wheel with this key.
    if (!event.ctrlKey && !handlers.takesWheel) return;
    event.preventDefault();
    const { clientX, clientY, deltaY, ctrlKey } = event;
    const factor = Math.min(Math.exp(-deltaY / (ctrlKey ? PAD : WHEEL)), 3);
    handlers.moves({ clientX, clientY, factor, movedX: 0, movedY: 0 });
    clearTimeout(resting);
    resting = setTimeout(() => handlers.ends?.(), WHEEL_RESTS);
  };

  element.addEventListener(
    'touchstart',
    (event) => {
      before = read(event);
    },
    { signal, passive: true },
  );
  element.addEventListener('touchmove', move, { signal, passive: false });
  element.addEventListener('touchend', end, { signal });
  element.addEventListener('touchcancel', end, { signal });
  element.addEventListener('wheel', turn, { signal, passive: false });
  return () => {
    clearTimeout(resting);
    listening.abort();
  };
}

function read({ touches: [a, b] }: TouchEvent) {
  if (!a || !b) return undefined;
  return {
    clientX: (a.clientX + b.clientX) / 2,
    clientY: (a.clientY + b.clientY) / 2,
    apart: Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) || 1,
  };
}

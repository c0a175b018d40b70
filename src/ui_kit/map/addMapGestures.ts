import type { MapCamera, View } from './MapCamera';
import type { WorldPoint } from './mercator';

/** A finger trembles: so little is still a tap on what lies beneath. */
const TOUCH_SLOP = 6;
const DOUBLE_TAP = 300;
const DOUBLE_TAP_REACH = 40;
/** With the second tap held, so many pixels down double the map. */
const PULL_DOUBLES = 120;
const WHEEL_DOUBLES = 300;
/** A wheel turns in jerks; so long after the last one it stands still. */
const WHEEL_RESTS = 200;
/** Speed is judged by what the finger did last. */
const RECENT = 80;
/** How long a thrown map takes to lose two thirds of its speed, in seconds. */
const INERTIA = 0.3;

/** What the fingers hold: whatever they do, this point of the map stays between them. */
interface Grip {
  x: number;
  y: number;
  apart: number;
  point: WorldPoint;
  zoom: number;
}

export interface GestureEvents {
  /** Fingers or the mouse take hold of the map, or let go. */
  onGestureChange?(isHeld: boolean): void;
  /** The user has moved the map, and it has come to rest. */
  onMoveEnd?(): void;
  /** A tap on the map or on what lies on it. */
  onTap?(): void;
}

/** Lets fingers, the mouse and its wheel move the map. Returns the way to stop. */
export function addMapGestures(
  element: HTMLElement,
  camera: MapCamera,
  { onGestureChange, onMoveEnd, onTap }: GestureEvents,
): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  const fingers = new Map<number, PointerEvent>();
  let grip: Grip | undefined;
  let isHeld = false;
  let letGo = 0;
  /** A second tap that stays down: the finger zooms. */
  let pulls = false;
  let tap = { time: 0, x: 0, y: 0 };
  let recent: { time: number; x: number; y: number }[] = [];
  let isMoved = false;
  let glides = false;
  /** A finger that stops the gliding map wants nothing of what lies beneath it. */
  let catches = false;
  let wheelRest: ReturnType<typeof setTimeout> | undefined;
  /** Asked for once a gesture: in the middle of one the browser would have to lay out the page for it. */
  let corner = { left: 0, top: 0 };

  const locate = (...[a, b = a]: MouseEvent[]) => ({
    x: (a!.clientX + b!.clientX) / 2 - corner.left,
    y: (a!.clientY + b!.clientY) / 2 - corner.top,
    apart: Math.hypot(a!.clientX - b!.clientX, a!.clientY - b!.clientY) || 1,
  });
  const take = () => {
    const { x, y, apart } = locate(...fingers.values());
    grip = { x, y, apart, point: camera.pointAt(x, y), zoom: camera.zoom };
    recent = [];
  };
  const hold = (next: boolean) => {
    if (next === isHeld) return;
    isHeld = next;
    onGestureChange?.(next);
  };
  const show = (view: View) => {
    isMoved = true;
    camera.setView(view, 'gesture');
  };
  const rest = () => {
    if (!isMoved || fingers.size > 0) return;
    isMoved = false;
    onMoveEnd?.();
  };

  /** A thrown map stands still where it is caught; one on its way to a place is there. */
  const halt = () => (glides ? camera.stop() : camera.finishFlight());

  const press = () => {
    catches = glides;
    halt();
    corner = element.getBoundingClientRect();
    take();
    const { x, y } = grip!;
    const isNear = Math.hypot(x - tap.x, y - tap.y) < DOUBLE_TAP_REACH;
    pulls = fingers.size === 1 && isNear && performance.now() - tap.time < DOUBLE_TAP;
    if (fingers.size > 1) hold(true);
  };

  const move = () => {
    const { x, y, apart } = locate(...fingers.values());
    if (!grip) return;
    if (!isHeld) {
      const way = Math.hypot(x - grip.x, y - grip.y);
      if (way < TOUCH_SLOP) return;
      // From where it was no tremble any more, or the map would jump. On a busy phone the finger is far beyond already.
      const start = (from: number, to: number) => from + ((to - from) * TOUCH_SLOP) / way;
      Object.assign(grip, { x: start(grip.x, x), y: start(grip.y, y) });
      grip.point = camera.pointAt(grip.x, grip.y);
      hold(true);
    }
    if (pulls) {
      const zoom = grip.zoom + (y - grip.y) / PULL_DOUBLES;
      show(camera.viewWithPointAt(grip.point, grip.x, grip.y, zoom));
    } else {
      const time = performance.now();
      recent = [...recent.filter((sample) => time - sample.time < RECENT), { time, x, y }];
      const zoom = grip.zoom + Math.log2(apart / grip.apart);
      show(camera.viewWithPointAt(grip.point, x, y, zoom));
    }
  };

  const release = () => {
    if (fingers.size > 0) return take();
    const { x, y, point } = grip!;
    const isTap = !isHeld;
    grip = undefined;
    tap = { time: isTap && !pulls ? performance.now() : 0, x, y };
    if (isTap) {
      if (catches) letGo = performance.now();
      onTap?.();
      if (pulls) void zoomIn(point, x, y).then(rest);
      else rest();
      return;
    }
    letGo = performance.now();
    hold(false);
    if (pulls) rest();
    else void coast().then(rest);
  };

  const coast = async () => {
    const [first, last] = [recent[0], recent.at(-1)];
    if (!first || !last || performance.now() - last.time > RECENT || last.time === first.time) return;
    const seconds = (last.time - first.time) / 1000;
    const speed = { x: (last.x - first.x) / seconds, y: (last.y - first.y) / seconds };
    const point = camera.pointAt(last.x, last.y);
    glides = true;
    await camera.animate((time) => {
      const left = Math.exp(-time / INERTIA);
      const way = INERTIA * (1 - left);
      show(camera.viewWithPointAt(point, last.x + speed.x * way, last.y + speed.y * way));
      return Math.hypot(speed.x, speed.y) * left > 15;
    });
    glides = false;
  };

  const zoomIn = (point: WorldPoint, x: number, y: number) => {
    const from = camera.zoom;
    return camera.animate((time) => {
      const part = Math.min(time / 0.25, 1);
      show(camera.viewWithPointAt(point, x, y, from + 1 - (1 - part) ** 3));
      return part < 1;
    });
  };

  element.addEventListener(
    'pointerdown',
    (event) => {
      if (event.button !== 0) return;
      // A first finger tells that none is left, also where nobody heard the last one go.
      if (event.isPrimary) fingers.clear();
      fingers.set(event.pointerId, event);
      press();
    },
    { signal },
  );
  const lift = ({ pointerId }: PointerEvent) => void (fingers.delete(pointerId) && release());
  element.addEventListener(
    'pointermove',
    (event) => {
      if (!fingers.has(event.pointerId)) return;
      // A menu or another window may have kept to itself that the button was let go.
      if (event.buttons === 0) return lift(event);
      fingers.set(event.pointerId, event);
      move();
      // From now on the map gets the finger's events even if the marker under it goes away.
      if (isHeld) element.setPointerCapture(event.pointerId);
    },
    { signal },
  );
  for (const type of ['pointerup', 'pointercancel'] as const) {
    // A mouse may have left the map before it moved enough to hold it.
    window.addEventListener(type, lift, { signal });
  }
  element.addEventListener(
    'click',
    (event) => {
      // Letting go after a drag is no click on what lies beneath.
      if (performance.now() - letGo < 50) event.stopPropagation();
    },
    { signal, capture: true },
  );
  element.addEventListener(
    'touchmove',
    (event) => {
      // Tells the views around the map, which follow touches, that this drag is taken.
      if (isHeld && event.cancelable) event.preventDefault();
    },
    { signal, passive: false },
  );
  element.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault();
      halt();
      corner = element.getBoundingClientRect();
      const { x, y } = locate(event);
      // Browsers tell two fingers on a trackpad as a wheel with this key.
      const zoom = camera.zoom - event.deltaY / (event.ctrlKey ? 100 : WHEEL_DOUBLES);
      show(camera.viewWithPointAt(camera.pointAt(x, y), x, y, zoom));
      clearTimeout(wheelRest);
      wheelRest = setTimeout(rest, WHEEL_RESTS);
    },
    { signal, passive: false },
  );

  return () => {
    clearTimeout(wheelRest);
    camera.finishFlight();
    listening.abort();
    // A page that opens now takes the map from under the fingers.
    hold(false);
  };
}

import { addDragListener, type Drag } from '../gestures/addDragListener';
import { type Box, sharedElementKeyframes } from './sharedElement';
import type { Viewer } from './Viewer';

/** Between two pictures, as in the style sheet. */
const GAP = 16;
/** Dragged so far, or thrown so fast (in pixels per second), a picture leaves; else it springs back. */
const AWAY = 100;
const FLING_VELOCITY = 900;
/** Pulled so far to the right, as a share of the width, the first picture leaves, too. */
const PULLED = 0.4;
/** The same for turning to the next one. */
const TURNED = 0.5;
const FLICKED = 400;

const SPRING = 'cubic-bezier(0.215, 0.61, 0.355, 1)';
const FLIGHT: KeyframeAnimationOptions = { duration: 260, easing: 'cubic-bezier(0.3, 0.1, 0.1, 1)' };

type PlaceOf = (index: number) => Element | null | undefined;

/**
 * Moves the viewer's parts under the fingers, and its pictures out of their places on the page beneath and back.
 * Nothing is drawn anew meanwhile. Returns the way to stop.
 */
export function moveViewer(box: HTMLElement, viewer: Viewer, placeOf: PlaceOf = () => null): () => void {
  const part = (name: string) => box.querySelector<HTMLElement>(`[data-part="${name}"]`);
  const track = part('track')!;
  const ground = part('ground')!;
  const bars = part('bars');
  const width = () => box.offsetWidth;
  const height = () => box.offsetHeight;
  let held = { x: 0, y: 0 };
  let way: 'turn' | 'away' | 'back' = 'turn';
  let hidden: HTMLElement | undefined;

  const place = (x: number, y: number, ms = 0) => {
    track.style.transition = ms ? `transform ${ms}ms ${SPRING}` : 'none';
    // In widths of its own: they change when the phone is turned on its side.
    track.style.transform = `translate3d(calc(${x}px - ${viewer.index} * (100% + ${GAP}px)), ${y}px, 0)`;
  };
  /** How far the picture is gone, 0 to 1 for each of both. */
  const fade = (groundGone: number, barsGone: number, ms = 0) => {
    for (const [layer, gone] of [[ground, groundGone] as const, [bars, barsGone] as const]) {
      if (!layer) continue;
      layer.style.transition = ms ? `opacity ${ms}ms ease-out` : 'none';
      layer.style.opacity = String(1 - Math.min(gone, 1));
    }
  };
  const rest = () => {
    place(0, 0, 220);
    fade(0, 0, 220);
  };
  const whereabouts = () => {
    const { m41, m42 } = new DOMMatrix(getComputedStyle(track).transform);
    return { x: m41 + viewer.index * (width() + GAP), y: m42 };
  };

  /** Its own place on the page stays empty while a picture is up here. */
  const hidePlace = () => {
    const next = placeOf(viewer.index) as HTMLElement | null;
    if (hidden && hidden !== next) hidden.style.visibility = '';
    hidden = next ?? undefined;
    if (hidden) hidden.style.visibility = 'hidden';
  };
  /** The shown picture in its place, and in full size; nothing when there is no such place in sight. */
  const flightHome = () => {
    const home = placeOf(viewer.index);
    const slide = track.querySelector<HTMLElement>('[data-shown="true"]');
    const picture = slide?.querySelector('img, video') ?? home?.querySelector('img');
    if (!home || !slide || !picture) return undefined;
    const { left, top } = slide.getBoundingClientRect();
    const target = home.getBoundingClientRect();
    const screen = box.getBoundingClientRect();
    if (target.bottom <= screen.top || target.top >= screen.bottom || target.width === 0) return undefined;
    const size = sizeOf(picture) ?? sizeOf(home.querySelector('img'));
    if (!size) return undefined;
    const there: Box = {
      x: target.left - left,
      y: target.top - top,
      width: target.width,
      height: target.height,
    };
    const radius = Number.parseFloat(getComputedStyle(home).borderTopLeftRadius) || 0;
    return { slide, ...sharedElementKeyframes({ width: width(), height: height() }, size, there, radius) };
  };

  const turnTo = (index: number) => {
    const { x, y } = whereabouts();
    const from = viewer.index;
    viewer.show(index);
    // Where it stands now, as the new picture counts.
    place(x + (viewer.index - from) * (width() + GAP), y);
    track.getBoundingClientRect();
    rest();
    if (viewer.index !== from) hidePlace();
  };

  const leave = async () => {
    const { y } = whereabouts();
    const flight = flightHome();
    if (flight && !prefersStillness()) {
      fade(1, 1, 200);
      await flight.slide.animate([flight.whole, flight.placed], { ...FLIGHT, fill: 'forwards' }).finished;
    } else if (way === 'turn' || prefersStillness()) {
      await box.animate({ opacity: 0 }, { duration: 200, fill: 'forwards' }).finished;
    } else {
      const { x } = whereabouts();
      fade(1, 1, 200);
      place(way === 'back' ? width() + 80 : x, way === 'away' ? Math.sign(y) * (height() + 80) : y, 260);
      await new Promise((resolve) => setTimeout(resolve, 260));
    }
  };

  const ends = ({ x, y, speedX, speedY }: Drag) => {
    const offset = held.x + x;
    const leaves =
      way === 'away'
        ? Math.abs(held.y + y) > AWAY || Math.abs(speedY) > FLING_VELOCITY
        : offset > width() * PULLED;
    if (way !== 'turn') {
      if (leaves) void viewer.close();
      else {
        way = 'turn';
        rest();
      }
      return;
    }
    const isFlicked = Math.abs(speedX) > FLICKED && Math.sign(speedX) === Math.sign(offset);
    const turns = isFlicked || Math.abs(offset) > width() * TURNED;
    turnTo(viewer.index - (turns ? Math.sign(offset) : 0));
  };
  const stopDrags = addDragListener(box, {
    begins: ({ x, y }) => {
      if (viewer.isLeaving) return false;
      held = whereabouts();
      const isAcross = Math.abs(x) > Math.abs(y) || Math.abs(held.x) > 1;
      way = !isAcross ? 'away' : viewer.index === 0 && x > 0 && held.x >= 0 ? 'back' : 'turn';
      return true;
    },
    moves: ({ x, y }) => {
      const across = held.x + x;
      const down = held.y + y;
      if (way === 'away') {
        place(0, down);
        fade(Math.abs(down) / (height() / 2), Math.abs(down) / 100);
      } else if (way === 'back') {
        place(Math.max(across, 0), 0);
        fade(across / (width() * 0.8), across / 100);
      } else {
        const isEnd = viewer.index === viewer.items.length - 1 && across < 0;
        place(isEnd ? across / 3 : across, 0);
      }
    },
    ends,
  });

  const arrive = () => {
    const flight = flightHome();
    const options = { ...FLIGHT, duration: flight ? 260 : 150 };
    ground.animate({ opacity: [0, 1] }, options);
    bars?.animate({ opacity: [0, 1] }, options);
    if (flight && !prefersStillness()) flight.slide.animate([flight.placed, flight.whole], options);
    else track.animate({ opacity: [0, 1] }, options);
  };

  place(0, 0);
  // Back from a page that lay over it, it is there already.
  if (!viewer.hasArrived) arrive();
  viewer.hasArrived = true;
  hidePlace();

  viewer.motion = { turn: (step) => !viewer.isLeaving && turnTo(viewer.index + step), leave };
  return () => {
    viewer.motion = undefined;
    stopDrags();
    if (hidden) hidden.style.visibility = '';
  };
}

function sizeOf(picture: Element | null | undefined): { width: number; height: number } | undefined {
  if (picture instanceof HTMLImageElement && picture.naturalWidth)
    return { width: picture.naturalWidth, height: picture.naturalHeight };
  if (picture instanceof HTMLVideoElement && picture.videoWidth)
    return { width: picture.videoWidth, height: picture.videoHeight };
  return undefined;
}

const prefersStillness = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

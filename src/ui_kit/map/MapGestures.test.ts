/*
 * Sends synthetic pointer, wheel and click events through `MapGestures` and checks the resulting
 * camera and callbacks. Touches and moves go to a fake element, while lifts and cancellations go
 * to the stubbed `window`. Glides, zoom animations and the wheel timeout advance with the fake
 * timers, so a test runs these before it checks the final state.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { MapCamera } from './MapCamera';
import { MapGestures } from './MapGestures';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('requestAnimationFrame', (draw: (now: number) => void) =>
    setTimeout(() => draw(performance.now()), 16),
  );
  // The `requestAnimationFrame` stub returns a timer handle, so `clearTimeout` can cancel a frame.
  // It is read here, so `useFakeTimers` must run first, or the real function would be stored.
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const createEvent = (type: string, fields: object = {}) =>
  Object.assign(new Event(type), { button: 0, buttons: 1, isPrimary: true, pointerId: 1 }, fields);

/** Creates a map with a fake element. `dispatch` sends an event to the element. */
function createMap() {
  // With its corner at 0, 0, `clientX` and `clientY` equal positions on the map. `moveGesture`
  // calls `setPointerCapture` during a drag.
  const element = Object.assign(new EventTarget(), {
    getBoundingClientRect: () => ({ left: 0, top: 0 }),
    setPointerCapture() {},
  });
  const camera = new MapCamera({ latitude: 31.23, longitude: 121.47 }, 10);
  camera.resize(300, 300);
  const [onMoveEnd, onTap] = [vi.fn(), vi.fn()];
  const gestures = new MapGestures(element as unknown as HTMLElement, camera, { onMoveEnd, onTap });
  const dispatch = (type: string, fields: object) => element.dispatchEvent(createEvent(type, fields));
  return { element, camera, gestures, onMoveEnd, onTap, dispatch };
}

it.each([
  ['a tap when the user lifts the finger', { type: 'pointerup', taps: 1 }],
  ['no tap when the system interrupts the touch', { type: 'pointercancel', taps: 0 }],
])('the map reports %s', (_, { type, taps }) => {
  const { onTap, dispatch } = createMap();
  dispatch('pointerdown', { clientX: 100, clientY: 100 });
  window.dispatchEvent(createEvent(type));
  expect(onTap).toHaveBeenCalledTimes(taps);
});

describe('the second tap of a double tap on the map', () => {
  const finger = { clientX: 100, clientY: 100 };

  /** Taps the map, and touches it again. The map's zoom level is 10. */
  function startDoubleTap() {
    const map = createMap();
    map.dispatch('pointerdown', finger);
    window.dispatchEvent(createEvent('pointerup'));
    // Same position and no timers advanced since the first tap, so `followsFirstTap` accepts this
    // touch as the second tap.
    map.dispatch('pointerdown', finger);
    return map;
  }

  it('zooms in by one level', async () => {
    const { camera, onMoveEnd } = startDoubleTap();
    window.dispatchEvent(createEvent('pointerup'));
    await vi.runAllTimersAsync();
    expect(camera.zoom).toBeCloseTo(11);
    expect(onMoveEnd).toHaveBeenCalledOnce();
  });

  it('zooms as far as the user drags the finger down', async () => {
    const { camera, onMoveEnd, dispatch } = startDoubleTap();
    // The drag starts where the finger leaves the slop of 6 pixels, at y = 106. The remaining 240
    // pixels at 120 per level zoom in by 2, from 10 to 12.
    dispatch('pointermove', { ...finger, clientY: 346 });
    expect(camera.zoom).toBeCloseTo(12);
    window.dispatchEvent(createEvent('pointerup'));
    await vi.runAllTimersAsync();
    expect(camera.zoom).toBeCloseTo(12);
    expect(onMoveEnd).toHaveBeenCalledOnce();
  });
});

// The drag moves 20 pixels per 16 ms, about 1250 pixels per second. Both delays exceed the 50 ms
// in which the drag itself suppresses clicks, so only a touch of kind `stop` can hide the click
// here.
it.each([
  ['only stops the map while the map glides fast', { delayMs: 100, activatesMarker: false }],
  ['activates the marker when the map hardly moves any more', { delayMs: 1000, activatesMarker: true }],
])('after a quick drag, a tap on a marker %s', async (_, { delayMs, activatesMarker }) => {
  const { element, camera, dispatch } = createMap();
  dispatch('pointerdown', { clientX: 100, clientY: 100 });
  for (const clientX of [120, 140, 160, 180]) {
    await vi.advanceTimersByTimeAsync(16);
    dispatch('pointermove', { clientX, clientY: 100 });
  }
  window.dispatchEvent(createEvent('pointerup'));
  await vi.advanceTimersByTimeAsync(delayMs);

  dispatch('pointerdown', { clientX: 100, clientY: 100 });
  // The touch has already stopped the glide, so the center must stay the same from here on.
  const { center } = camera;
  window.dispatchEvent(createEvent('pointerup'));
  const click = createEvent('click');
  element.dispatchEvent(click);
  // The map hides a click from its markers by stopping the propagation.
  expect(click.cancelBubble).toBe(!activatesMarker);
  await vi.runAllTimersAsync();
  expect(camera.center).toEqual(center);
});

describe('when a page covers the map, the map reports the end of its movement once', () => {
  it('after the user has zoomed with the wheel', async () => {
    const { gestures, onMoveEnd, dispatch } = createMap();
    dispatch('wheel', { clientX: 100, clientY: 100, deltaY: -300 });
    // The wheel timer of 200 ms is still pending. `dispose` clears it and reports the end itself,
    // so running the timers must not add a second call.
    expect(onMoveEnd).not.toHaveBeenCalled();
    gestures.dispose();
    await vi.runAllTimersAsync();
    expect(onMoveEnd).toHaveBeenCalledOnce();
  });

  it('while the user is still dragging the map', async () => {
    const { gestures, onMoveEnd, dispatch } = createMap();
    dispatch('pointerdown', { clientX: 100, clientY: 100 });
    dispatch('pointermove', { clientX: 150, clientY: 100 });
    expect(onMoveEnd).not.toHaveBeenCalled();
    // `dispose` clears the gesture before it calls `endMove`, which reports nothing while a
    // gesture is active.
    gestures.dispose();
    await vi.runAllTimersAsync();
    expect(onMoveEnd).toHaveBeenCalledOnce();
  });
});

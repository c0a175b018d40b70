/*
 * Checks that `MapCamera.animate` copes with a step that stops or replaces its own animation.
 * Frames are fake timers 16 ms apart, so 100 ms leaves time for several.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MapCamera } from './MapCamera';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (draw: (now: number) => void) =>
    setTimeout(() => draw(performance.now()), 16),
  );
  // Must come after `useFakeTimers`, so that this is the fake `clearTimeout`, which knows the ids
  // returned above.
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const createCamera = () => new MapCamera({ latitude: 31.23, longitude: 121.47 }, 10);

it('a map animation that is stopped by its own callback draws no further frames', async () => {
  const camera = createCamera();
  const step = vi.fn(() => {
    camera.stop();
    // Asks for another frame although the animation has ended. The camera must ignore this.
    return true;
  });
  const animation = camera.animate(step);
  await vi.advanceTimersByTimeAsync(100);
  await animation;
  expect(step).toHaveBeenCalledOnce();
});

it('a map animation keeps running if it starts during the last frame of the previous animation', async () => {
  const camera = createCamera();
  const nextStep = vi.fn(() => true);
  void camera.animate(() => {
    void camera.animate(nextStep);
    // Ends only the outer animation. It must not stop the one that has just replaced it.
    return false;
  });
  await vi.advanceTimersByTimeAsync(100);
  expect(nextStep.mock.calls.length).toBeGreaterThan(1);
});

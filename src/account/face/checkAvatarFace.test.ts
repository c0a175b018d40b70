/*
 * Checks that a face found after the timeout counts only for the saved avatar. Three detections
 * run at once, and a mocked worker holds back their results until the test releases them.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { checkAvatarFace } from './checkAvatarFace';
import type { Face } from './Face';

/**
 * `vi.mock` is moved above the imports, so the list that its class uses has to be hoisted too.
 */
const { detections } = vi.hoisted(() => ({ detections: [] as ((face: Partial<Face>) => void)[] }));
vi.mock('@/device/workers', () => ({
  WorkerPool: class {
    run = () => new Promise((resolve) => detections.push(resolve));
  },
}));

it('late face detection results are ignored, except for the avatar that was saved last', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('createImageBitmap', async () => ({}));
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const discarded = checkAvatarFace(new Blob());
  const saved = checkAvatarFace(new Blob());
  const pickedLater = checkAvatarFace(new Blob());
  const hasFace = saved.waitForFace();
  // Reaches the timeout of `waitForFace` exactly. The async variant also lets pending promises
  // continue, so that all three detections are in the list before the loop below.
  await vi.advanceTimersByTimeAsync(1500);
  expect(await hasFace).toBe(false);

  for (const finishDetection of detections) finishDetection({ hasEyesAndNose: true });

  expect(await discarded.wasFoundLate()).toBe(false);
  expect(await saved.wasFoundLate()).toBe(true);
  expect(await pickedLater.wasFoundLate()).toBe(false);
});

/*
 * Plays through a face search that outlasts the wait for it. Of three pictures, only the second is
 * waited for; the mocked worker answers after the time has run out, and a late face is expected
 * for that picture alone.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import type { Face } from './Face';
import { checkAvatarFace } from './findFace';

const { found } = vi.hoisted(() => ({ found: [] as ((face: Partial<Face>) => void)[] }));
vi.mock('@/device/workers', () => ({
  WorkerPool: class {
    ask = () => new Promise((resolve) => found.push(resolve));
  },
}));

it('a face that is found late counts for the picture that was saved, not for one that was only chosen', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('createImageBitmap', async () => ({}));
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const checks = ['given up', 'saved', 'chosen since'].map((name) => checkAvatarFace(new Blob([name])));
  const inTime = checks[1]!.inTime();
  await vi.advanceTimersByTimeAsync(1500);
  expect(await inTime).toBe(false);
  // Answers only now, after the wait has ended, so that each face comes too late.
  for (const tell of found) tell({ hasEyesAndNose: true });
  expect(await Promise.all(checks.map((check) => check.late()))).toEqual([false, true, false]);
});

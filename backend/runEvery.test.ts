/*
 * Checks with fake timers that a job started by `runEvery` outlives an error and that the error is
 * logged.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { SECOND } from './clock';
import { runEvery } from './runEvery';

afterEach(() => {
  vi.useRealTimers();
});

test('a regular job of the back end runs again after an error', () => {
  vi.useFakeTimers();
  const logError = vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const error = new Error('no space left on device');
  const job = vi.fn().mockImplementationOnce(() => {
    throw error;
  });
  runEvery(SECOND, job);
  // The job throws after one second and succeeds after two.
  vi.advanceTimersByTime(2 * SECOND);
  expect(job).toHaveBeenCalledTimes(2);
  expect(logError.mock.calls).toEqual([[expect.any(String), error]]);
});

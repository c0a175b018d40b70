import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Shutter } from './Shutter';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function holdShutter(durationMs: number, { allowVideo = true } = {}) {
  const calls: string[] = [];
  const shutter = new Shutter(allowVideo, {
    onTap: () => calls.push('photo'),
    onRecordingStart: () => calls.push('recording starts'),
    onRecordingEnd: () => calls.push('recording ends'),
  });
  shutter.press();
  vi.advanceTimersByTime(durationMs);
  shutter.release();
  return calls;
}

it.each([
  { result: 'takes a photo', durationMs: 200, calls: ['photo'] },
  { result: 'does nothing', durationMs: 450, calls: [] },
  { result: 'records a video', durationMs: 4000, calls: ['recording starts', 'recording ends'] },
])('the shutter $result when it is pressed for $durationMs ms', ({ durationMs, calls }) => {
  expect(holdShutter(durationMs)).toEqual(calls);
});

it('a held shutter takes a photo if videos are not allowed', () => {
  expect(holdShutter(4000, { allowVideo: false })).toEqual(['photo']);
});

it('the shutter ends a recording after 30 seconds, and releasing it later has no effect', () => {
  expect(holdShutter(60_000)).toEqual(['recording starts', 'recording ends']);
});

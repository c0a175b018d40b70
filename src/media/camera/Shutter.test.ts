import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Shutter } from './Shutter';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function holdShutter(durationMs: number, allowVideo = true) {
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

it('the shutter takes a photo when tapped, records a video when held, and does nothing in between', () => {
  expect(holdShutter(200)).toEqual(['photo']);
  expect(holdShutter(450)).toEqual([]);
  expect(holdShutter(4000)).toEqual(['recording starts', 'recording ends']);
});

it('a held shutter takes a photo if videos are not allowed', () => {
  expect(holdShutter(4000, false)).toEqual(['photo']);
});

it('the shutter ends a recording after 30 seconds, and releasing it later has no effect', () => {
  expect(holdShutter(60_000)).toEqual(['recording starts', 'recording ends']);
});

import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Shutter } from './Shutter';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** What follows when a finger rests so long on the shutter, in ms. */
function hold(duration: number, takesVideo = true) {
  const calls: string[] = [];
  const shutter = new Shutter(takesVideo, {
    tap: () => calls.push('photo'),
    startRecording: () => calls.push('video begins'),
    stopRecording: () => calls.push('video ends'),
  });
  shutter.press();
  vi.advanceTimersByTime(duration);
  shutter.release();
  return calls;
}

it('takes a photo when tapped and a video when held, and neither in between', () => {
  expect(hold(200)).toEqual(['photo']);
  expect(hold(450)).toEqual([]);
  expect(hold(4000)).toEqual(['video begins', 'video ends']);
  expect(hold(4000, false)).toEqual(['photo']);
});

it('ends a video after 30 seconds, once', () => {
  expect(hold(60_000)).toEqual(['video begins', 'video ends']);
});

import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Shutter } from './Shutter';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** What follows when a finger rests so long on the shutter, in ms. */
function hold(duration: number, takesVideo = true) {
  const told: string[] = [];
  const shutter = new Shutter(takesVideo, {
    tap: () => told.push('photo'),
    startRecording: () => told.push('video begins'),
    stopRecording: () => told.push('video ends'),
  });
  shutter.press();
  vi.advanceTimersByTime(duration);
  shutter.release();
  return told;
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

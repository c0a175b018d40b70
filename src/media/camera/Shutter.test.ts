/*
 * Runs the shutter on fake timers and checks which callbacks a press of a given length causes. A
 * press is a tap until 300 ms, and a recording starts at 500 ms.
 */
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

// At 450 ms the press is too long for a tap, but the recording would only start at 500 ms.
it.each([
  ['takes a photo', 200, ['photo']],
  ['takes neither a photo nor a video', 450, []],
  ['records a video', 4000, ['recording starts', 'recording ends']],
])('the shutter %s when it is pressed for %i ms', (_, durationMs, calls) => {
  expect(holdShutter(durationMs)).toEqual(calls);
});

// Without video no timer is started, so the press still counts as a tap after 4 seconds.
it('holding the shutter takes a photo if videos aren’t allowed', () => {
  expect(holdShutter(4000, { allowVideo: false })).toEqual(['photo']);
});

// The timer ends the recording at 30,500 ms. The later release finds the shutter already released
// and calls nothing.
it('the shutter ends a recording after 30 seconds, even if the user keeps holding it', () => {
  expect(holdShutter(60_000)).toEqual(['recording starts', 'recording ends']);
});

it('a recording that couldn’t start doesn’t end the next recording early', () => {
  const onRecordingStart = vi.fn();
  const onRecordingEnd = vi.fn();
  const shutter = new Shutter(true, { onTap() {}, onRecordingStart, onRecordingEnd });
  // Resets the shutter during the first start only. If the first recording's timer survived, it
  // would fire at 30,500 ms and end the second recording, which starts at 20,500 ms.
  onRecordingStart.mockImplementationOnce(() => shutter.reset());
  shutter.press();
  vi.advanceTimersByTime(20_000);
  shutter.press();
  vi.advanceTimersByTime(20_000);
  expect(onRecordingStart).toHaveBeenCalledTimes(2);
  expect(onRecordingEnd).not.toHaveBeenCalled();
});

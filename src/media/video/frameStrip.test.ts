/*
 * Checks the arithmetic of the cover strip: how many frames a video gets, at which times, and
 * which frame lies under a touch.
 */
import { expect, it } from 'vitest';
import { frameAt, frameTimes } from './frameStrip';

it.each([
  { seconds: 0.4, frames: 1 },
  { seconds: 7, frames: 7 },
  { seconds: 20, frames: 15 },
  { seconds: 60, frames: 15 },
])('a video of $seconds seconds offers $frames cover frame(s)', ({ seconds, frames }) => {
  // 0.4 is rounded down to 0 and raised to 1, while 20 and 60 are limited to 15.
  expect(frameTimes(seconds)).toHaveLength(frames);
});

it('the user can choose a video’s cover from frames at equal intervals', () => {
  // 60 seconds divided by 15 frames gives steps of 4 seconds.
  expect(frameTimes(60).slice(0, 3)).toEqual([0, 4, 8]);
});

// Five frames are 65 units wide each, and the selected one is 10 units wider.
it.each([
  ['at the start of the strip', { x: 0, selected: 0, frame: 0 }],
  ['at the end of the selected frame', { x: 74, selected: 0, frame: 0 }],
  ['just after the selected frame', { x: 76, selected: 0, frame: 1 }],
  ['at the end of a frame that isn’t selected', { x: 64, selected: 4, frame: 0 }],
  ['just after a frame that isn’t selected', { x: 66, selected: 4, frame: 1 }],
  ['at the end of the strip', { x: 334, selected: 4, frame: 4 }],
  ['beyond the end of the strip', { x: 336, selected: 4, frame: undefined }],
])('frameAt returns the right frame for a touch %s', (_, { x, selected, frame }) => {
  // With frame 0 selected, it ends at 65 + 10 = 75, so 74 is inside it and 76 is in frame 1. The
  // whole strip ends at 335.
  expect(frameAt(x, 5, selected)).toBe(frame);
});

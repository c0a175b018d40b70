import { expect, it } from 'vitest';
import { frameAt, frameTimes } from './frameStrip';

it.each([
  { seconds: 0.4, frames: 1 },
  { seconds: 7, frames: 7 },
  { seconds: 20, frames: 15 },
  { seconds: 60, frames: 15 },
])('a video of $seconds seconds offers $frames cover frame(s)', ({ seconds, frames }) => {
  expect(frameTimes(seconds)).toHaveLength(frames);
});

it('the user can choose a video’s cover from frames at equal intervals', () => {
  expect(frameTimes(60).slice(0, 3)).toEqual([0, 4, 8]);
});

// Five frames are 65 units wide each, and the selected one is 10 units wider.
it.each([
  [0, 0, 0],
  [74, 0, 0],
  [76, 1, 0],
  [64, 0, 4],
  [66, 1, 4],
  [334, 4, 4],
  [336, undefined, 4],
])('frameAt(%i) returns %s while frame %i is selected', (x, frame, selected) => {
  expect(frameAt(x, 5, selected)).toBe(frame);
});

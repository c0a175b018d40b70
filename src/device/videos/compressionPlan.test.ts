/*
 * Checks the frame rates of the first and second compression attempts, and that the second also
 * shrinks the picture.
 */
import { expect, it } from 'vitest';
import { lowerPlan, videoCompressionPlan } from './compressionPlan';

it.each([
  { megabytes: 80, frameRate: 30, secondFrameRate: 25 },
  { megabytes: 81, frameRate: 24, secondFrameRate: 19 },
  { megabytes: 161, frameRate: 20, secondFrameRate: 15 },
])(
  'a video of $megabytes MB gets $frameRate frames per second, or $secondFrameRate if it stays too large',
  ({ megabytes, frameRate, secondFrameRate }) => {
    // With a target of 8, 80 gives exactly 10, which still keeps 30 frames; 81 gives 10.125 and
    // 161 gives 20.125, just over the limits.
    const plan = videoCompressionPlan(megabytes, 8);
    const secondPlan = lowerPlan(plan);
    expect(plan.frameRate).toBe(frameRate);
    expect(secondPlan.frameRate).toBe(secondFrameRate);
    expect(secondPlan.side).toBeLessThan(plan.side);
  },
);

import { expect, it } from 'vitest';
import { lowerPlan, videoCompressionPlan } from './compressionPlan';

it.each([
  [80, 30, 25],
  [81, 24, 19],
  [161, 20, 15],
])(
  'compresses a video of %i MB to 8 MB with %i frames per second, or with %i if the first result is too large',
  (size, first, second) => {
    const plan = videoCompressionPlan(size, 8);
    expect([plan.frameRate, lowerPlan(plan).frameRate]).toEqual([first, second]);
    expect(lowerPlan(plan).side).toBeLessThan(plan.side);
  },
);

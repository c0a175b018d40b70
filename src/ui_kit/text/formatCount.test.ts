import { expect, it } from 'vitest';
import { formatCount } from './formatCount';

it('formatCount shows counts from 10,000 in units of ten thousand ("w"), with one decimal', () => {
  expect([0, -20_000, 9999, 10_000, 12_345, 99_999, 2_500_000].map(formatCount)).toEqual([
    '0',
    '-20000',
    '9999',
    '1.0w',
    '1.2w',
    '10.0w',
    '250.0w',
  ]);
});

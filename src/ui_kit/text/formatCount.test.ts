/*
 * Checks the switch to "w" at 10,000, unabbreviated negatives, and rounding: 99,999 gives "10.0w".
 */
import { expect, it } from 'vitest';
import { formatCount } from './formatCount';

it.each([
  [0, '0'],
  [-20_000, '-20000'],
  [9999, '9999'],
  [10_000, '1.0w'],
  [12_345, '1.2w'],
  [99_999, '10.0w'],
  [2_500_000, '250.0w'],
])('formatCount(%i) is "%s"', (count, text) => {
  expect(formatCount(count)).toBe(text);
});

/*
 * Checks the birthday range on a leap day.
 */
import { expect, it } from 'vitest';
import { birthdayRange } from './birthdayRange';

it('a user must be at least 18 years old, even if today is 29 February', () => {
  // 2010 has no 29 February, 1948 has.
  expect(birthdayRange(new Date(2028, 1, 29))).toEqual({
    first: new Date(1948, 1, 29),
    last: new Date(2010, 1, 28),
  });
});

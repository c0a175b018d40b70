/*
 * Checks the date helpers against fixed dates. These are built from separate numbers, so they are
 * local times and the results don't depend on the time zone of the machine that runs the tests.
 */
import { describe, expect, it } from 'vitest';
import { formatDate, isWithinPastWeek, parseDate } from './dates';

describe('formatDate', () => {
  it.each([
    ['yyyy-MM-dd HH:mm:ss', '2024-03-05 09:07:03'],
    ['yy/M/d H:m:s', '24/3/5 9:7:3'],
    ['yyyy年MM月dd日 HH:mm', '2024年03月05日 09:07'],
    ['SSS', '05'],
  ])('pads a number with zeros only if the pattern repeats its letter: %s', (pattern, expected) => {
    // The date has 5 milliseconds, and "SSS" still gives "05": a repeated letter pads to two
    // digits, however often it is repeated.
    expect(formatDate(new Date(2024, 2, 5, 9, 7, 3, 5), pattern)).toBe(expected);
  });

  it('returns an empty string if there is no date', () => {
    expect(formatDate(undefined, 'yyyy')).toBe('');
  });
});

describe('isWithinPastWeek', () => {
  // A Tuesday has weekday number 2. Sunday the 3rd has 7, so it is refused after only two days,
  // while the Tuesday before passes with exactly seven.
  const tuesday = new Date(2024, 2, 5, 12);

  it.each([
    [true, 'the day before', new Date(2024, 2, 4, 12)],
    [false, 'a later weekday of the previous week', new Date(2024, 2, 3, 12)],
    [true, 'exactly 7 days before', new Date(2024, 1, 27, 12)],
    [false, 'just over 7 days before', new Date(2024, 1, 27, 11, 59)],
    [false, 'a missing date', new Date(0)],
  ])('on a Tuesday, returns %s for %s', (expected, _, date) => {
    expect(isWithinPastWeek(date.getTime(), tuesday.getTime())).toBe(expected);
  });
});

describe('parseDate', () => {
  it('reads the server’s dates as local times', () => {
    // Ten characters mean that there is no time, so midnight is appended before parsing.
    expect(parseDate('2026-07-09')).toEqual(new Date(2026, 6, 9));
    expect(parseDate('2026-07-09 20:26')).toEqual(new Date(2026, 6, 9, 20, 26));
  });

  it('returns an invalid date for an empty string', () => {
    expect(parseDate('').getTime()).toBeNaN();
  });
});

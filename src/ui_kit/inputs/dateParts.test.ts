/*
 * Checks that `choicesFor` offers only months and days inside the range, and that `dateWithin`
 * moves an impossible or outlying date to a valid one.
 */
import { describe, expect, it } from 'vitest';
import { choicesFor, dateWithin } from './dateParts';

/**
 * `Date` counts months from 0, so this is 20 December 1946 to 10 February 2008. Both ends fall
 * mid-month, which cuts the lists of months and days short.
 */
const range = { first: new Date(1946, 11, 20), last: new Date(2008, 1, 10) };

const firstAndLast = (values: number[]) => `${values[0]} to ${values.at(-1)}`;

describe('choicesFor', () => {
  it.each([
    ['12 to 12', '20 to 31', 'the first month of the range', new Date(1946, 11, 25)],
    ['1 to 12', '1 to 29', 'February of a leap year', new Date(1996, 1, 3)],
    ['1 to 2', '1 to 31', 'the last year of the range', new Date(2008, 0, 3)],
    ['1 to 2', '1 to 10', 'the last month of the range', new Date(2008, 1, 3)],
  ])('offers the months %s and the days %s in %s', (months, days, _, date) => {
    const choices = choicesFor(date, range);
    expect(firstAndLast(choices.years)).toBe('1946 to 2008');
    expect(firstAndLast(choices.months)).toBe(months);
    expect(firstAndLast(choices.days)).toBe(days);
  });
});

describe('dateWithin', () => {
  // Here `month` counts from 1: 31 February 1999 becomes the 28th, which is month 1 in `new Date`.
  it.each([
    ['the last day of the month', { year: 1999, month: 2, day: 31 }, new Date(1999, 1, 28)],
    ['the end of the range', { year: 2008, month: 12, day: 31 }, range.last],
    ['the start of the range', { year: 1946, month: 1, day: 1 }, range.first],
  ])('corrects an invalid date to %s', (_, { year, month, day }, nearest) => {
    expect(dateWithin(range, year, month, day)).toEqual(nearest);
  });
});

import { expect, it } from 'vitest';
import { choicesFor, dateWithin } from './dateParts';

const range = { first: new Date(1946, 11, 20), last: new Date(2008, 1, 10) };
const ends = (values: number[]) => [values[0], values.at(-1)];

it.each([
  [new Date(1946, 11, 25), [12, 12], [20, 31]],
  [new Date(1996, 1, 3), [1, 12], [1, 29]],
  [new Date(2008, 0, 3), [1, 2], [1, 31]],
  [new Date(2008, 1, 3), [1, 2], [1, 10]],
])('choicesFor(%s) offers only months and days within the range', (date, months, days) => {
  const choices = choicesFor(date, range);
  expect([ends(choices.years), ends(choices.months), ends(choices.days)]).toEqual([
    [1946, 2008],
    months,
    days,
  ]);
});

it.each([
  [1999, 2, 31, new Date(1999, 1, 28)],
  [2008, 12, 31, range.last],
  [1946, 1, 1, range.first],
])('dateWithin turns %i-%i-%i into the nearest valid date in the range', (year, month, day, date) => {
  expect(dateWithin(range, year, month, day)).toEqual(date);
});

import { expect, it } from 'vitest';
import { formatDate, isWithinPastWeek, parseDate } from './dates';

it('formatDate pads doubled tokens to two digits, and returns an empty text without a date', () => {
  const date = new Date(2024, 2, 5, 9, 7, 3, 5);
  expect(formatDate(date, 'yyyy-MM-dd HH:mm:ss')).toBe('2024-03-05 09:07:03');
  expect(formatDate(date, 'yy/M/d H:m:s')).toBe('24/3/5 9:7:3');
  expect(formatDate(date, 'yyyy年MM月dd日 HH:mm')).toBe('2024年03月05日 09:07');
  expect(formatDate(date, 'SSS')).toBe('05');
  expect(formatDate(undefined, 'yyyy')).toBe('');
});

it('isWithinPastWeek is true for earlier days of the same week and for exactly 7 days ago', () => {
  const tuesday = new Date(2024, 2, 5, 12).getTime();
  const days = (count: number) => tuesday - count * 24 * 60 * 60 * 1000;
  expect(isWithinPastWeek(days(1), tuesday)).toBe(true);
  expect(isWithinPastWeek(days(2), tuesday)).toBe(false); // Sunday belongs to the previous week.
  expect(isWithinPastWeek(days(7), tuesday)).toBe(true);
  expect(isWithinPastWeek(days(7) - 1, tuesday)).toBe(false);
  expect(isWithinPastWeek(0, tuesday)).toBe(false);
});

it('parseDate reads the server’s dates as local time', () => {
  const read = (text: string) => formatDate(parseDate(text), 'yyyy-MM-dd HH:mm');
  expect(['2026-07-09', '2026-07-09 20:26'].map(read)).toEqual(['2026-07-09 00:00', '2026-07-09 20:26']);
  expect(parseDate('').getTime()).toBeNaN();
});

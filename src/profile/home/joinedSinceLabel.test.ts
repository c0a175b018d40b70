/*
 * Checks the registration labels against a fixed current date.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { texts } from '@/app/texts/texts';
import { joinedSinceLabel } from './joinedSinceLabel';

// Only `Date` is faked, so real timers keep running. Month 4 is May.
beforeEach(async () => {
  await texts.use('zh');
  vi.useFakeTimers({ now: new Date(2025, 4, 20), toFake: ['Date'] });
});
afterEach(() => {
  vi.useRealTimers();
});

// 25 May 2024 is 360 days back, which is exactly 12 months of 30 days, so it already counts as two
// years.
it.each([
  ['2025-05-14', '1个月内'],
  ['2025-04-01 20:26', '3个月内'],
  ['2024-05-25', '2年内'],
  ['2023-05-01', '2年以上'],
  ['2025-06-01', ''],
  ['', ''],
])('on 20 May 2025, the registration date %j has the label %j', (date, label) => {
  expect(joinedSinceLabel(date)).toBe(label);
});

it('the English label for a registration within the last year is in the singular', async () => {
  await texts.use('en');
  expect(joinedSinceLabel('2024-09-01')).toBe('Within 1 yr');
});

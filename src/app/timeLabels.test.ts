import { autorun } from 'mobx';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { syncServerClock } from '@/device/serverClock';
import { texts } from './texts/texts';
import { conversationTimeLabel, formatChatTime, refreshTimeLabels, relativeTimeText } from './timeLabels';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 6, 15, 20, 26) }); // a Wednesday
});
afterEach(async () => {
  vi.useRealTimers();
  await texts.use('zh');
});

it.each([
  ['today', new Date(2026, 6, 15, 9, 5), '09:05', '09:05'],
  ['yesterday', new Date(2026, 6, 14, 9, 5), 'Yesterday', 'Yesterday 09:05'],
  ['this week', new Date(2026, 6, 13, 9, 5), 'Monday', 'Monday 09:05'],
  ['last Thursday', new Date(2026, 6, 9, 9, 5), '9 Jul', '9 Jul 09:05'],
  ['a time before the service opened', new Date(2026, 3, 1, 9, 5), '', '1 Apr 09:05'],
  ['a missing time', new Date(0), '', expect.stringMatching(/^(1 Jan 1970|31 Dec 1969) /)],
])(
  'formats the time of a message from %s for the conversation list and for the chat',
  async (_, date, short, long) => {
    await texts.use('en');
    expect(conversationTimeLabel(date.getTime() / 1000)).toBe(short);
    expect(formatChatTime(date.getTime())).toEqual(long);
  },
);

it('shows weekdays in the app’s language, and the year for dates of last year', async () => {
  await texts.use('zh');
  expect(conversationTimeLabel(new Date(2026, 6, 13).getTime() / 1000)).toBe('星期一');
  vi.setSystemTime(new Date(2027, 0, 1));
  expect(conversationTimeLabel(new Date(2026, 11, 24).getTime() / 1000)).toBe('2026年12月24日');
});

it('updates visible time labels at midnight', async () => {
  await texts.use('en');
  const shown: string[] = [];
  const stop = autorun(() => shown.push(conversationTimeLabel(new Date(2026, 6, 15, 9, 5).getTime() / 1000)));
  vi.advanceTimersByTime(24 * 60 * 60 * 1000);
  stop();
  expect(shown).toEqual(['09:05', 'Yesterday']);
});

it('updates visible time labels when the user returns after a night in which the phone’s timers were paused', async () => {
  await texts.use('en');
  const time = new Date(2026, 6, 15, 9, 5).getTime();
  const shown: string[] = [];
  const labels = [() => conversationTimeLabel(time / 1000), () => relativeTimeText(time)];
  const disposers = labels.map((label) => autorun(() => shown.push(label())));
  vi.setSystemTime(new Date(2026, 6, 16, 7, 30));
  refreshTimeLabels();
  for (const dispose of disposers) dispose();
  expect(shown).toEqual(['09:05', '11 hr ago', 'Yesterday', '22 hr ago']);
});

it('updates visible time labels, now and at midnight, when the server’s clock shows that the phone’s is wrong', async () => {
  await texts.use('en');
  const time = new Date(2026, 6, 15, 20, 0).getTime();
  const shown: string[] = [];
  // The phone thinks that it is Tuesday.
  vi.setSystemTime(new Date(2026, 6, 14, 20, 26));
  const stop = autorun(() => shown.push(conversationTimeLabel(time / 1000)));
  syncServerClock(new Date(2026, 6, 15, 20, 26).toUTCString());
  vi.advanceTimersByTime(4 * 60 * 60 * 1000);
  stop();
  syncServerClock(new Date().toUTCString());
  expect(shown).toEqual(['Wednesday', '20:00', 'Yesterday']);
});

it('shows relative times for one week, and dates after that', async () => {
  await texts.use('zh');
  const [minute, hour] = [60_000, 3_600_000];
  const ages = [
    -minute,
    59.9 * minute,
    hour,
    23.9 * hour,
    24 * hour,
    167 * hour,
    168 * hour,
    24 * 300 * hour,
  ];
  expect(ages.map((age) => relativeTimeText(Date.now() - age))).toEqual([
    ...['刚刚', '59分钟前', '1小时前', '23小时前', '1天前', '6天前', '07-08'],
    expect.stringMatching(/^2025-09-18 \d\d:26:00$/),
  ]);
});

/*
 * Tests the time labels of the conversation list, the chat and posts of any age against a fake
 * clock that starts each test on the evening of 15 July 2026. The app's language and the server
 * clock are shared module state: the language is set back to Chinese after each test, and a test
 * that shifts the server clock has to sync it again when it finishes. Labels that must update by
 * themselves are run inside a MobX reaction, which stands in for a visible component.
 */
import { reaction } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { syncServerClock } from '@/device/serverClock';
import { texts } from './texts/texts';
import { conversationTimeLabel, formatChatTime, refreshTimeLabels, relativeTimeText } from './timeLabels';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

beforeEach(() => {
  // Months count from zero, so 6 is July.
  vi.useFakeTimers({ now: new Date(2026, 6, 15, 20, 26) }); // a Wednesday
});
afterEach(async () => {
  vi.useRealTimers();
  await texts.use('zh');
});

/**
 * The conversation list takes seconds, while the other label functions take milliseconds.
 */
const labelInConversationList = (date: Date) => conversationTimeLabel(date.getTime() / 1000);

describe('the time of a message', () => {
  // 9 July is only six days back but already shows its date, so a weekday isn't used for a full
  // seven days. The zero time falls on 1 January 1970 or the day before, depending on the time
  // zone, so only its date is matched.
  it.each([
    ['today', new Date(2026, 6, 15, 9, 5), '09:05', '09:05'],
    ['yesterday', new Date(2026, 6, 14, 9, 5), 'Yesterday', 'Yesterday 09:05'],
    ['this week', new Date(2026, 6, 13, 9, 5), 'Monday', 'Monday 09:05'],
    ['last Thursday', new Date(2026, 6, 9, 9, 5), '9 Jul', '9 Jul 09:05'],
    ['before the service opened', new Date(2026, 3, 1, 9, 5), '', '1 Apr 09:05'],
    ['at an unknown time', new Date(0), '', expect.stringMatching(/^(1 Jan 1970|31 Dec 1969) /)],
  ])(
    'has the right format in the conversation list and in the chat: sent %s',
    async (_, date, inList, inChat) => {
      await texts.use('en');
      expect(labelInConversationList(date)).toBe(inList);
      // `toEqual` accepts the string matcher of the last case, which `toBe` would not.
      expect(formatChatTime(date.getTime())).toEqual(inChat);
    },
  );

  it('shows the weekday in the app’s language', async () => {
    await texts.use('zh');
    expect(labelInConversationList(new Date(2026, 6, 13))).toBe('星期一');
  });

  it('includes the year if the message was sent last year', async () => {
    await texts.use('zh');
    vi.setSystemTime(new Date(2027, 0, 1));
    expect(labelInConversationList(new Date(2026, 11, 24))).toBe('2026年12月24日');
  });
});

describe('a relative time', () => {
  // A future time counts as age 0. An age of 7 days minus an hour is 6.96 days, which is rounded
  // down to 6. The hour of the last case is left open, because 300 days of 24 hours can cross a
  // daylight-saving change.
  it.each([
    ['a minute in the future', -MINUTE_MS, '刚刚'],
    ['just under an hour ago', 59.9 * MINUTE_MS, '59分钟前'],
    ['an hour ago', HOUR_MS, '1小时前'],
    ['just under a day ago', 23.9 * HOUR_MS, '23小时前'],
    ['a day ago', DAY_MS, '1天前'],
    ['just under a week ago', 7 * DAY_MS - HOUR_MS, '6天前'],
    ['a week ago', 7 * DAY_MS, '07-08'],
    ['last year', 300 * DAY_MS, expect.stringMatching(/^2025-09-18 \d\d:26:00$/)],
  ])('is rounded down, and replaced by the date after a week: %s', async (_, ageMs, text) => {
    await texts.use('zh');
    expect(relativeTimeText(Date.now() - ageMs)).toEqual(text);
  });
});

describe('a visible time label', () => {
  /** Renders a label, and returns a growing list of the texts that it has shown. */
  function showLabel(label: () => string): string[] {
    const shown: string[] = [];
    // Observing the label is what starts the minute timer. The reaction adds a text only when it
    // differs from the previous one, and its disposer runs when the test ends.
    onTestFinished(reaction(label, (text) => shown.push(text), { fireImmediately: true }));
    return shown;
  }

  beforeEach(() => texts.use('en'));

  // The clock starts on a full minute, so the first tick comes after 60 seconds and the second
  // after 120.
  it('keeps up with the time while the app stays open', () => {
    const time = Date.now();
    const shown = showLabel(() => relativeTimeText(time));
    vi.advanceTimersByTime(2 * MINUTE_MS);
    expect(shown).toEqual(['Just Now', '1 min ago', '2 min ago']);
  });

  // The label is recomputed every minute of that day, but its text changes only once.
  it('changes to "Yesterday" at midnight', () => {
    const shown = showLabel(() => labelInConversationList(new Date(2026, 6, 15, 9, 5)));
    vi.advanceTimersByTime(DAY_MS);
    expect(shown).toEqual(['09:05', 'Yesterday']);
  });

  it('is updated when the user returns to the app the next day', () => {
    const time = new Date(2026, 6, 15, 9, 5);
    const conversationLabel = showLabel(() => labelInConversationList(time));
    const relativeLabel = showLabel(() => relativeTimeText(time.getTime()));
    // Moving the clock fires no timers, just as on a sleeping phone, so the labels stay old until
    // the refresh. The post's age goes from 11 h 21 min to 22 h 25 min.
    vi.setSystemTime(new Date(2026, 6, 16, 7, 30));
    refreshTimeLabels();
    expect(conversationLabel).toEqual(['09:05', 'Yesterday']);
    expect(relativeLabel).toEqual(['11 hr ago', '22 hr ago']);
  });

  it('is correct even if the phone’s clock is wrong', () => {
    const serverTime = new Date(2026, 6, 15, 20, 26);
    vi.setSystemTime(new Date(2026, 6, 14, 20, 26));
    const shown = showLabel(() => labelInConversationList(new Date(2026, 6, 15, 20, 0)));
    // By the phone's clock it is still Tuesday, so the message seems to come from tomorrow and
    // gets a weekday.
    expect(shown).toEqual(['Wednesday']);

    // No explicit refresh is needed, because `refreshTimeLabels` is registered as a listener of
    // the server clock.
    syncServerClock(serverTime.toUTCString());
    onTestFinished(() => void syncServerClock(new Date().toUTCString()));
    expect(shown).toEqual(['Wednesday', '20:00']);
    // Four hours after 20:26 is 00:26 on the next day.
    vi.advanceTimersByTime(4 * HOUR_MS);
    expect(shown).toEqual(['Wednesday', '20:00', 'Yesterday']);
  });

  // With the phone's year, 2025, both labels would include 2026.
  it('contains no year for this year’s dates even if the phone’s clock is a year off', () => {
    vi.setSystemTime(new Date(2025, 6, 15, 20, 26));
    syncServerClock(new Date(2026, 6, 15, 20, 26).toUTCString());
    onTestFinished(() => void syncServerClock(new Date().toUTCString()));
    expect(labelInConversationList(new Date(2026, 4, 20))).toBe('20 May');
    expect(relativeTimeText(new Date(2026, 4, 20).getTime())).toBe('20 May');
  });
});

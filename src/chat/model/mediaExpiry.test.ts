/*
 * Checks the age limits at their exact boundaries with a fake clock, which starts each test 7 days
 * after `sentAt`.
 */
import { autorun } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { refreshTimeLabels } from '@/app/timeLabels';
import { emptyMessage } from '@/im/client/store/messageFromServer';
import { isMediaExpired, isPhotoExpired, isSnapExpired } from './mediaExpiry';

const sentAt = 1_800_000_000;
/**
 * `sentAt` is in seconds, but the clock needs milliseconds: 7 days add 604,800 seconds before the
 * conversion.
 */
const sevenDaysLater = (sentAt + 7 * 24 * 60 * 60) * 1000;

beforeEach(() => void vi.useFakeTimers({ now: sevenDaysLater }));
afterEach(() => void vi.useRealTimers());

describe('the expiry of media in a chat', () => {
  it('takes effect after 7 days', () => {
    // At exactly 7 days the media is still available, because the limit must be exceeded. One
    // millisecond more is enough.
    expect(isMediaExpired(sentAt)).toBe(false);
    vi.advanceTimersByTime(1);
    expect(isMediaExpired(sentAt)).toBe(true);
  });

  it('doesn’t take effect if the age of the media is unknown', () => {
    expect(isMediaExpired(0)).toBe(false);
  });

  it('doesn’t apply to photos from the app’s own account for announcements', () => {
    vi.advanceTimersByTime(1);
    const photo = { ...emptyMessage, timestamp: sentAt };
    expect(isPhotoExpired({ ...photo, fromUid: 'quon-1002' })).toBe(true);
    expect(isPhotoExpired({ ...photo, fromUid: systemAccounts.admin })).toBe(false);
  });
});

it('a snap in an open chat expires when the user returns to the app after a day', () => {
  const snap = { ...emptyMessage, timestamp: Date.now() / 1000 };
  const shown: boolean[] = [];
  // Runs at once and records `false`, then again whenever the observed time changes.
  onTestFinished(autorun(() => shown.push(isSnapExpired(snap))));
  // Simulates a day in which the phone sleeps: the clock advances, but no timers run.
  vi.setSystemTime(Date.now() + 24 * 60 * 60 * 1000);
  // Moving the clock notifies nobody. This call updates the observed time, and exactly one day
  // already counts as expired.
  refreshTimeLabels();
  expect(shown).toEqual([false, true]);
});

import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { emptyMessage } from '@/im/client/store/messageFromServer';
import { systemAccounts } from '@/im/client/systemAccounts';
import { isMediaExpired, isPhotoExpired } from './mediaExpiry';

const sentAt = 1_800_000_000;
const sevenDaysLater = (sentAt + 7 * 24 * 60 * 60) * 1000;

beforeEach(() => void vi.useFakeTimers({ now: sevenDaysLater }));
afterEach(() => void vi.useRealTimers());

describe('media in a chat', () => {
  it('expires after 7 days', () => {
    expect(isMediaExpired(sentAt)).toBe(false);
    vi.advanceTimersByTime(1);
    expect(isMediaExpired(sentAt)).toBe(true);
  });

  it('doesn’t expire if its age is unknown', () => {
    expect(isMediaExpired(0)).toBe(false);
  });

  it('doesn’t expire if it is a photo from the official account', () => {
    vi.advanceTimersByTime(1);
    const photo = { ...emptyMessage, timestamp: sentAt };
    expect(isPhotoExpired({ ...photo, fromUid: 'quon-1002' })).toBe(true);
    expect(isPhotoExpired({ ...photo, fromUid: systemAccounts.admin })).toBe(false);
  });
});

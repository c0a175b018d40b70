import { expect, it, vi } from 'vitest';
import type { MessageRecord } from '@/im/client/store/records';
import { isMediaExpired, isPhotoExpired } from './mediaExpiry';

it('media expires after 7 days, unless its age is unknown or the official account has sent it', () => {
  const sentAt = 1_800_000_000;
  vi.useFakeTimers({ now: (sentAt + 7 * 86_400) * 1000 });
  expect(isMediaExpired(sentAt)).toBe(false);
  vi.advanceTimersByTime(1);
  expect(isMediaExpired(sentAt)).toBe(true);
  expect(isMediaExpired(0)).toBe(false);
  const photoOf = (fromUid: string) => isPhotoExpired({ fromUid, timestamp: sentAt } as MessageRecord);
  expect(['quon-1002', 'QUON_ADMIN'].map(photoOf)).toEqual([true, false]);
  vi.useRealTimers();
});

import { serverNow } from '@/device/serverClock';
import type { MessageRecord } from '@/im/client/store/records';
import { systemAccounts } from '@/im/client/systemAccounts';

const KEPT_MS = 7 * 24 * 60 * 60 * 1000;

/** The servers keep media for 7 days. `sentAt` is in seconds, 0 when nobody knows it. */
export const isMediaExpired = (sentAt: number) => sentAt > 0 && serverNow() - sentAt * 1000 > KEPT_MS;

/** The house's own photos stay. */
export const isPhotoExpired = ({ fromUid, timestamp }: MessageRecord) =>
  fromUid !== systemAccounts.house && isMediaExpired(timestamp);

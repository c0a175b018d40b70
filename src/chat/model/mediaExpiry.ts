import { serverNow } from '@/device/serverClock';
import type { MessageRecord } from '@/im/client/store/records';
import { systemAccounts } from '@/im/client/systemAccounts';

const MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * Whether the server has deleted a photo, video or voice message because of its age. `sentAt` is a Unix time
 * in seconds, or 0 if it is unknown.
 */
export const isMediaExpired = (sentAt: number) => sentAt > 0 && serverNow() - sentAt * 1000 > MAX_AGE_MS;

/** Photos from the product's official account don't expire. */
export const isPhotoExpired = ({ fromUid, timestamp }: MessageRecord) =>
  fromUid !== systemAccounts.admin && isMediaExpired(timestamp);

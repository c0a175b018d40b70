import { systemAccounts } from '@/api/client/systemAccounts';
import { DAY_MS } from '@/app/dates';
import { observableNow } from '@/app/timeLabels';
import type { MessageRecord } from '@/im/client/store/records';

const MAX_AGE_MS = 7 * DAY_MS;

/**
 * Whether the server has deleted a photo, video or voice message because of its age. `sentAt` is a Unix time
 * in seconds, or 0 if it is unknown.
 */
export const isMediaExpired = (sentAt: number) => sentAt > 0 && observableNow() - sentAt * 1000 > MAX_AGE_MS;

/** Photos from the product's official account don't expire. */
export const isPhotoExpired = ({ fromUid, timestamp }: MessageRecord) =>
  fromUid !== systemAccounts.admin && isMediaExpired(timestamp);

/** Snaps can be viewed for a day. */
export const isSnapExpired = ({ timestamp }: MessageRecord) => observableNow() - timestamp * 1000 >= DAY_MS;

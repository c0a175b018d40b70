import { cachedMedia } from './cachedMedia';

/**
 * If the disk is full, browsers may throw one of these errors instead of a `QuotaExceededError`.
 *
 * The errors can also have other causes, such as a damaged database. Deleting cached media doesn't help then,
 * but does little harm, because the app can download the files again.
 */
const GENERAL_STORAGE_ERRORS = ['DataError', 'UnknownError'];

const mayBeFull = (error: unknown): error is DOMException =>
  error instanceof DOMException &&
  (error.name === 'QuotaExceededError' || GENERAL_STORAGE_ERRORS.includes(error.name));

/**
 * Writes to the phone's storage. If the storage is full, deletes the oldest cached media and tries again.
 * Rejects with a `QuotaExceededError` if the storage is full although no media are cached.
 */
export async function writeWithEviction<Result>(write: () => Promise<Result>): Promise<Result> {
  for (;;) {
    try {
      return await write();
    } catch (error) {
      if (!mayBeFull(error)) throw error;
      if (!(await evictOldestMedia())) throw new DOMException(error.message, 'QuotaExceededError');
    }
  }
}

let eviction: Promise<boolean> | undefined;

/**
 * Deletes some of the oldest cached media. Returns false if there are none. Writes that fail at the same time
 * share one eviction, which may free enough space for all of them.
 */
export function evictOldestMedia(): Promise<boolean> {
  eviction ??= cachedMedia.evictOldest().finally(() => {
    eviction = undefined;
  });
  return eviction;
}

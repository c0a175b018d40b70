const CACHE_PREFIX = 'media of day ';

/** Cached media are stored in one `Cache` per day. */
export const mediaCacheName = (day: number) => CACHE_PREFIX + day;

/** The days that have cached media, oldest first. */
export async function cachedDays(): Promise<number[]> {
  const names = (await caches.keys()).filter((name) => name.startsWith(CACHE_PREFIX));
  return names.map((name) => Number(name.slice(CACHE_PREFIX.length))).sort((a, b) => a - b);
}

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

/** Deletes the older half of the oldest day's files. Returns false if no files are cached. */
export function evictOldestMedia(): Promise<boolean> {
  // Writes that fail at the same time share one eviction, which may free enough space for all of them.
  eviction ??= evict().finally(() => {
    eviction = undefined;
  });
  return eviction;
}

async function evict(): Promise<boolean> {
  for (const day of await cachedDays()) {
    const cache = await caches.open(mediaCacheName(day));
    // Delete single files, oldest first. Deleting the whole `Cache` would free no space until the last
    // reference to it is garbage-collected.
    const files = await cache.keys();
    if (files.length === 0) continue;
    await Promise.all(files.slice(0, Math.ceil(files.length / 2)).map((file) => cache.delete(file)));
    return true;
  }
  return false;
}

const DAY_MS = 24 * 60 * 60 * 1000;
const CACHE_PREFIX = 'media of day ';

/**
 * The media files in the browser's cache storage. Each day has its own `Cache`, so that its files can be deleted
 * together.
 */
export const cachedMedia = {
  async find(key: string): Promise<Blob | undefined> {
    const cached = await caches.match(pathOf(key));
    return cached?.blob();
  },

  /** Does nothing if `removal` is aborted. */
  async write(key: string, file: Blob, removal: AbortSignal): Promise<void> {
    const headers = { 'content-type': file.type, 'content-length': String(file.size) };
    // Open the `Cache` again for each file. `clear` may have deleted it, also in another window, and files that
    // are added to a deleted `Cache` are lost.
    const cache = await openCache(today());
    if (!removal.aborted) await cache.put(pathOf(key), new Response(file, { headers }));
  },

  /** Removes all files whose keys start with `prefix`. */
  async remove(prefix: string): Promise<void> {
    for (const day of await cachedDays()) {
      const cache = await openCache(day);
      const files = (await cache.keys()).filter(({ url }) =>
        new URL(url).pathname.startsWith(pathOf(prefix)),
      );
      await Promise.all(files.map((file) => cache.delete(file)));
    }
  },

  async clear(): Promise<void> {
    await Promise.all((await cachedDays()).map((day) => caches.delete(nameOf(day))));
  },

  /** Removes all files that were cached at least `days` days ago. */
  async removeOld(days: number): Promise<void> {
    const lastDay = today() - days;
    for (const day of await cachedDays()) if (day <= lastDay) await caches.delete(nameOf(day));
  },

  /** The size of all files, in bytes. */
  async size(): Promise<number> {
    let sum = 0;
    for (const day of await cachedDays()) {
      const files = await (await openCache(day)).matchAll();
      for (const file of files) sum += Number(file.headers.get('content-length'));
    }
    return sum;
  },

  /** Deletes the older half of the oldest day's files. Returns false if no files are cached. */
  async evictOldest(): Promise<boolean> {
    for (const day of await cachedDays()) {
      const cache = await openCache(day);
      // Delete single files, oldest first. Deleting the whole `Cache` would free no space until the last
      // reference to it is garbage-collected.
      const files = await cache.keys();
      if (files.length === 0) continue;
      await Promise.all(files.slice(0, Math.ceil(files.length / 2)).map((file) => cache.delete(file)));
      return true;
    }
    return false;
  },
};

/** The number of days since 1970. */
export const today = () => Math.floor(Date.now() / DAY_MS);

const pathOf = (key: string) => `/media/${encodeURIComponent(key)}`;
const nameOf = (day: number) => CACHE_PREFIX + day;
const openCache = (day: number) => caches.open(nameOf(day));

/** The days that have cached files, oldest first. */
async function cachedDays(): Promise<number[]> {
  const names = (await caches.keys()).filter((name) => name.startsWith(CACHE_PREFIX));
  return names.map((name) => Number(name.slice(CACHE_PREFIX.length))).sort((a, b) => a - b);
}

import { download, type HttpRequest } from './http';
import { checkPixels } from './pictures/checkPixels';
import { cachedDays, evictOldestMedia, mediaCacheName, writeWithEviction } from './storage/writeWithEviction';

const DAY_MS = 24 * 60 * 60 * 1000;
const MAX_AGE_DAYS = 7;
export const MAX_CACHED_BYTES = 500 * 1024 ** 2;
/** Adding up the sizes of thousands of files takes half a second, so it isn't done for each new file. */
const BYTES_BETWEEN_SIZE_CHECKS = MAX_CACHED_BYTES / 10;
const RETRIES = 3;
const RETRY_PAUSE_MS = 100;
/** A connection can die unnoticed, for example while the phone sleeps. Its download must not block the queue. */
const IDLE_TIMEOUT_MS = 15_000;
/** Browsers open at most six connections to a host. The others stay free for more urgent requests. */
const PARALLEL_DOWNLOADS = 4;

/**
 * Caches downloaded pictures, voice messages and videos on the phone, for at most 7 days and up to a total size. Each
 * file has a key, because its signed URL changes every hour.
 */
export class MediaCache {
  private readonly running = new Map<string, Promise<Blob>>();
  private readonly queue: { key: string; start: () => void }[] = [];
  private freeSlots = PARALLEL_DOWNLOADS;
  private openedCache: { day: number; cache: Promise<Cache> } | undefined;
  /** The first file after the app's start triggers a check. */
  private bytesSinceSizeCheck = BYTES_BETWEEN_SIZE_CHECKS;

  /** Files are `isAbandoned` when the user has left the page that needs them. They are downloaded last. */
  constructor(private readonly isAbandoned: (key: string) => boolean) {}

  /** Returns the file from the cache, or downloads it. */
  load(url: string, key: string, headers: Pick<HttpRequest, 'referer'> = {}): Promise<Blob> {
    return this.findOrMake(key, async () => {
      const file = await this.download(url, key, headers);
      await checkPixels(file);
      return file;
    });
  }

  /** Returns the file from the cache, or calls `make` and caches its result. */
  findOrMake(key: string, make: () => Promise<Blob>): Promise<Blob> {
    const running = this.running.get(key);
    if (running) return running;
    const isWanted = () => this.running.get(key) === making;
    const making = this.makeAndStore(key, make, isWanted).finally(() => {
      if (isWanted()) this.running.delete(key);
    });
    this.running.set(key, making);
    return making;
  }

  async find(key: string): Promise<Blob | undefined> {
    await this.todaysCache().catch(() => {});
    const cached = await caches.match(pathOf(key));
    return cached?.blob();
  }

  /** Removes a file in all sizes: their keys all start with `key`. */
  async remove(key: string): Promise<void> {
    // Running downloads still return their file, but no longer cache it.
    for (const running of this.running.keys()) if (running.startsWith(key)) this.running.delete(running);
    await this.forEachCache(async (cache) => {
      const cached = (await cache.keys()).filter(({ url }) => new URL(url).pathname.startsWith(pathOf(key)));
      await Promise.all(cached.map((file) => cache.delete(file)));
    });
  }

  /** Empties the cache. Downloads that are still running won't be cached. */
  async clear(): Promise<void> {
    this.openedCache = undefined;
    this.running.clear();
    await Promise.all((await cachedDays()).map((day) => caches.delete(mediaCacheName(day))));
  }

  /** The size of all cached files, in bytes. */
  async size(): Promise<number> {
    let sum = 0;
    await this.forEachCache(async (cache) => {
      for (const file of await cache.matchAll()) sum += Number(file.headers.get('content-length'));
    });
    return sum;
  }

  private async makeAndStore(key: string, make: () => Promise<Blob>, isWanted: () => boolean): Promise<Blob> {
    const cached = await this.find(key);
    if (cached) return cached;
    const file = await make();
    if (!isWanted()) return file;
    // If it can't be stored, the file is still returned, just not cached.
    await this.store(key, file).catch(() => {});
    return file;
  }

  private async store(key: string, file: Blob): Promise<void> {
    const headers = { 'content-type': file.type, 'content-length': String(file.size) };
    await writeWithEviction(async () =>
      (await this.todaysCache()).put(pathOf(key), new Response(file, { headers })),
    );
    this.bytesSinceSizeCheck += file.size;
    if (this.bytesSinceSizeCheck < BYTES_BETWEEN_SIZE_CHECKS) return;
    this.bytesSinceSizeCheck = 0;
    // Not awaited: the user is waiting for the file.
    this.limitSize().catch(() => {});
  }

  private async limitSize(): Promise<void> {
    while ((await this.size()) > MAX_CACHED_BYTES) await evictOldestMedia();
  }

  private async download(url: string, key: string, headers: Pick<HttpRequest, 'referer'>): Promise<Blob> {
    await this.acquireSlot(key);
    try {
      for (let retries = 0; ; retries++) {
        try {
          return await download(url, headers, IDLE_TIMEOUT_MS);
        } catch (error) {
          if (retries === RETRIES) throw error;
          await new Promise((resolve) => setTimeout(resolve, RETRY_PAUSE_MS));
        }
      }
    } finally {
      this.releaseSlot();
    }
  }

  private async acquireSlot(key: string): Promise<void> {
    if (this.freeSlots > 0) this.freeSlots--;
    else await new Promise<void>((start) => this.queue.push({ key, start }));
  }

  private releaseSlot(): void {
    const wanted = this.queue.findIndex(({ key }) => !this.isAbandoned(key));
    const [next] = this.queue.splice(Math.max(wanted, 0), 1);
    if (next) next.start();
    else this.freeSlots++;
  }

  /** Each day's files have a `Cache` of their own, which is deleted as a whole once it is too old. */
  private todaysCache(): Promise<Cache> {
    const day = Math.floor(Date.now() / DAY_MS);
    if (this.openedCache?.day === day) return this.openedCache.cache;
    const cache = openCache(day);
    this.openedCache = { day, cache };
    // Opening fails if the storage is full. The next call tries again.
    cache.catch(() => {
      this.openedCache = undefined;
    });
    return cache;
  }

  private async forEachCache(task: (cache: Cache) => Promise<unknown>): Promise<void> {
    for (const day of await cachedDays()) await task(await caches.open(mediaCacheName(day)));
  }
}

const pathOf = (key: string) => `/media/${encodeURIComponent(key)}`;

async function openCache(today: number): Promise<Cache> {
  for (const day of await cachedDays()) {
    if (day <= today - MAX_AGE_DAYS) await caches.delete(mediaCacheName(day));
  }
  return caches.open(mediaCacheName(today));
}

import { DownloadQueue } from './DownloadQueue';
import type { HttpRequest } from './http';
import { checkPixels } from './pictures/checkPixels';
import { cachedMedia, today } from './storage/cachedMedia';
import { evictOldestMedia, writeWithEviction } from './storage/writeWithEviction';

const MAX_AGE_DAYS = 7;
export const MAX_CACHED_BYTES = 500 * 1024 ** 2;
/**
 * The cache's size isn't checked for each new file, because adding up thousands of sizes takes half a second.
 */
const BYTES_BETWEEN_SIZE_CHECKS = MAX_CACHED_BYTES / 10;

interface PendingFile {
  file: Promise<Blob>;
  /** Aborted if the file is removed while it is still loading, so that the file isn't cached afterwards. */
  removal: AbortController;
}

/**
 * Caches downloaded pictures, voice messages and videos on the phone, for at most 7 days. When the cache
 * exceeds its size limit, the oldest files are deleted. Each file has a key, because its signed URL changes
 * every hour.
 */
export class MediaCache {
  private readonly pending = new Map<string, PendingFile>();
  private readonly downloads: DownloadQueue;
  /** The last deletion of files that are too old. */
  private dailyCleanup: { day: number; done: Promise<void> } | undefined;
  /** Starts at the limit, so that the first new file triggers a check. */
  private bytesSinceSizeCheck = BYTES_BETWEEN_SIZE_CHECKS;

  constructor(isAbandoned: (key: string) => boolean) {
    this.downloads = new DownloadQueue(isAbandoned);
  }

  /** Returns the file from the cache, or downloads it. */
  load(url: string, key: string, headers: Pick<HttpRequest, 'referer'> = {}): Promise<Blob> {
    return this.findOrCreate(key, async () => {
      const file = await this.downloads.download(url, key, headers);
      await checkPixels(file);
      return file;
    });
  }

  /** Returns the file from the cache, or calls `create` and caches its result. */
  findOrCreate(key: string, create: () => Promise<Blob>): Promise<Blob> {
    const pending = this.pending.get(key);
    if (pending) return pending.file;
    const removal = new AbortController();
    const file = this.findOrStore(key, create, removal.signal).finally(() => {
      if (!removal.signal.aborted) this.pending.delete(key);
    });
    this.pending.set(key, { file, removal });
    return file;
  }

  async find(key: string): Promise<Blob | undefined> {
    await this.removeOldFiles();
    return cachedMedia.find(key);
  }

  /** Removes all files whose keys start with `prefix`. A picture has one file for each of its sizes. */
  async remove(prefix: string): Promise<void> {
    this.abandonPending(prefix);
    await cachedMedia.remove(prefix);
  }

  async clear(): Promise<void> {
    this.abandonPending('');
    await cachedMedia.clear();
  }

  /** The size of all cached files, in bytes. */
  size(): Promise<number> {
    return cachedMedia.size();
  }

  /**
   * Prevents pending files whose key starts with `prefix` from being cached. Callers still get these files.
   */
  private abandonPending(prefix: string): void {
    for (const [key, { removal }] of this.pending) {
      if (!key.startsWith(prefix)) continue;
      removal.abort();
      this.pending.delete(key);
    }
  }

  private async findOrStore(key: string, create: () => Promise<Blob>, removal: AbortSignal): Promise<Blob> {
    const cached = await this.find(key);
    if (cached) return cached;
    const file = await create();
    // If the phone has no space to cache the file, the caller still gets it.
    await this.store(key, file, removal).catch(() => {});
    return file;
  }

  private async store(key: string, file: Blob, removal: AbortSignal): Promise<void> {
    await writeWithEviction(() => cachedMedia.write(key, file, removal));
    this.bytesSinceSizeCheck += file.size;
    if (this.bytesSinceSizeCheck < BYTES_BETWEEN_SIZE_CHECKS) return;
    this.bytesSinceSizeCheck = 0;
    // Don't wait until the cache is small enough, because the user is waiting for the file.
    this.limitSize().catch(() => {});
  }

  private async limitSize(): Promise<void> {
    while ((await this.size()) > MAX_CACHED_BYTES) await evictOldestMedia();
  }

  /** If this fails, the cached files can still be read, and the next call tries again. */
  private removeOldFiles(): Promise<void> {
    const day = today();
    if (this.dailyCleanup?.day === day) return this.dailyCleanup.done;
    const done = cachedMedia.removeOld(MAX_AGE_DAYS).catch(() => {
      this.dailyCleanup = undefined;
    });
    this.dailyCleanup = { day, done };
    return done;
  }
}

import { download } from './fileTransfers';
import type { HttpRequest } from './http';

const RETRIES = 3;
const RETRY_PAUSE_MS = 100;
/**
 * Downloads that receive no data for this long are aborted, so that a dead connection doesn't block the
 * queue.
 */
const IDLE_TIMEOUT_MS = 15_000;
/** Browsers open at most six connections to a host. Two of them stay free for more urgent requests. */
export const PARALLEL_DOWNLOADS = 4;

/** Downloads media files, a few at a time, and retries failed downloads. */
export class DownloadQueue {
  private readonly waiting: { key: string; start: () => void }[] = [];
  private freeSlots = PARALLEL_DOWNLOADS;

  /**
   * `isAbandoned` returns whether the user has left the page that needs a file. Such files are downloaded
   * last.
   */
  constructor(private readonly isAbandoned: (key: string) => boolean) {}

  async download(url: string, key: string, headers: Pick<HttpRequest, 'referer'>): Promise<Blob> {
    await this.acquireSlot(key);
    try {
      return await downloadWithRetries(url, headers);
    } finally {
      this.releaseSlot();
    }
  }

  private async acquireSlot(key: string): Promise<void> {
    if (this.freeSlots > 0) this.freeSlots--;
    else await new Promise<void>((start) => this.waiting.push({ key, start }));
  }

  private releaseSlot(): void {
    const firstNeeded = this.waiting.findIndex(({ key }) => !this.isAbandoned(key));
    const [next] = this.waiting.splice(Math.max(firstNeeded, 0), 1);
    if (next) next.start();
    else this.freeSlots++;
  }
}

async function downloadWithRetries(url: string, headers: HttpRequest): Promise<Blob> {
  for (let retries = 0; ; retries++) {
    try {
      return await download(url, headers, IDLE_TIMEOUT_MS);
    } catch (error) {
      if (retries === RETRIES) throw error;
      await new Promise((resolve) => setTimeout(resolve, RETRY_PAUSE_MS));
    }
  }
}

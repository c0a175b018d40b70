import { download, type HttpRequest } from './http';
import { checkPixels } from './pictures/checkPixels';

const DAY = 24 * 60 * 60 * 1000;
const KEPT_DAYS = 7;
const RETRIES = 3;
const RETRY_PAUSE_MS = 100;
/** Nothing more comes over a line that has died without a word, as while the phone slept: it would hold up what follows. */
const LONGEST_SILENCE_MS = 15_000;
/** A browser opens six connections to the host; calls must find one free while pictures load. */
const PARALLEL_DOWNLOADS = 4;

/**
 * Pictures, voices and videos from the web, kept on the phone for at most 7 days. The key names the file,
 * since a signed address is another one every hour.
 */
export class MediaCache {
  private readonly running = new Map<string, Promise<Blob>>();
  private readonly queue: { key: string; start: () => void }[] = [];
  private free = PARALLEL_DOWNLOADS;
  private openDay: { day: number; box: Promise<Cache> } | undefined;

  /** What `isAbandoned` by the user, who has gone on to another page, comes after all that he waits for now. */
  constructor(private readonly isAbandoned: (key: string) => boolean) {}

  /** The file, from the phone if it is there. */
  load(url: string, key: string, headers: Pick<HttpRequest, 'referer'> = {}): Promise<Blob> {
    return this.findOrMake(key, async () => {
      const file = await this.download(url, key, headers);
      await checkPixels(file);
      return file;
    });
  }

  /** Keeps a file that takes long to make; one that was broken off isn't there. */
  findOrMake(key: string, make: () => Promise<Blob>): Promise<Blob> {
    const running = this.running.get(key);
    if (running) return running;
    const isWanted = () => this.running.get(key) === making;
    const making = this.makeAndKeep(key, make, isWanted).finally(() => {
      if (isWanted()) this.running.delete(key);
    });
    this.running.set(key, making);
    return making;
  }

  /** The file if it is on the phone. */
  async find(key: string): Promise<Blob | undefined> {
    await this.today().catch(() => {});
    const cached = await caches.match(pathOf(key));
    return cached?.blob();
  }

  /** In all sizes: their keys begin alike. */
  async remove(key: string): Promise<void> {
    // Whoever waits for one still gets it, but the phone doesn't keep it.
    for (const running of this.running.keys()) if (running.startsWith(key)) this.running.delete(running);
    await this.eachBox(async (box) => {
      const cached = (await box.keys()).filter(({ url }) => new URL(url).pathname.startsWith(pathOf(key)));
      await Promise.all(cached.map((file) => box.delete(file)));
    });
  }

  /** Also of what is still on its way. */
  async clear(): Promise<void> {
    this.openDay = undefined;
    this.running.clear();
    await Promise.all((await boxNames()).map((name) => caches.delete(name)));
  }

  /** In bytes. */
  async size(): Promise<number> {
    let sum = 0;
    await this.eachBox(async (box) => {
      for (const file of await box.matchAll()) sum += Number(file.headers.get('content-length'));
    });
    return sum;
  }

  private async makeAndKeep(key: string, make: () => Promise<Blob>, isWanted: () => boolean): Promise<Blob> {
    const cached = await this.find(key);
    if (cached) return cached;
    const file = await make();
    if (!isWanted()) return file;
    const about = { 'content-type': file.type, 'content-length': String(file.size) };
    const keep = (box: Cache) => box.put(pathOf(key), new Response(file, { headers: about }));
    // A full phone keeps nothing, and may have no room for the box either, but the picture still shows.
    await this.today()
      .then(keep)
      .catch(() => {});
    return file;
  }

  private async download(url: string, key: string, headers: Pick<HttpRequest, 'referer'>): Promise<Blob> {
    await this.acquireSlot(key);
    try {
      for (let retries = 0; ; retries++) {
        try {
          return await download(url, headers, LONGEST_SILENCE_MS);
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
    if (this.free > 0) this.free--;
    else await new Promise<void>((start) => this.queue.push({ key, start }));
  }

  private releaseSlot(): void {
    const wanted = this.queue.findIndex(({ key }) => !this.isAbandoned(key));
    const [next] = this.queue.splice(Math.max(wanted, 0), 1);
    if (next) next.start();
    else this.free++;
  }

  /** One box for the files of each day: what is too old goes with its box. */
  private today(): Promise<Cache> {
    const day = Math.floor(Date.now() / DAY);
    if (this.openDay?.day === day) return this.openDay.box;
    const box = openBox(day);
    this.openDay = { day, box };
    // There may be room for it later.
    box.catch(() => {
      this.openDay = undefined;
    });
    return box;
  }

  private async eachBox(task: (box: Cache) => Promise<unknown>): Promise<void> {
    for (const name of await boxNames()) await task(await caches.open(name));
  }
}

const BOX = 'media of day ';

const pathOf = (key: string) => `/media/${encodeURIComponent(key)}`;

const boxNames = async () => (await caches.keys()).filter((name) => name.startsWith(BOX));

async function openBox(day: number): Promise<Cache> {
  for (const name of await boxNames()) {
    if (Number(name.slice(BOX.length)) <= day - KEPT_DAYS) await caches.delete(name);
  }
  return caches.open(BOX + day);
}

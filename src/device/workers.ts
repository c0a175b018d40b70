import { fetchCode } from './fetchCode';

type Answer<Result, News> = { result: Result } | { failure: string } | { news: News };

interface Waiting<News> {
  /** What the worker tells on the way: how far it is, or a part that is ready. */
  onNews?: (news: News) => void;
  /** Ends the worker in the middle of its work. */
  signal?: AbortSignal;
}

/** By the address of its code. */
async function openWorker(address: string): Promise<Worker> {
  await fetchCode([address]);
  return new Worker(address, { type: 'module' });
}

/** Gives a new worker one piece of work; it ends with its answer, and so does all the memory that it took. */
export async function askWorker<Result, News = never>(
  address: string,
  work: unknown,
  waiting: Waiting<News> = {},
): Promise<Result> {
  const worker = await openWorker(address);
  try {
    return await talk<Result, News>(worker, work, [], waiting);
  } finally {
    worker.terminate();
  }
}

/** Without more work for so long, a worker ends with all the memory that it took. */
const IDLE_MS = 10_000;

/** A few workers that share what there is to do, each one piece after the other. */
export class WorkerPool {
  private readonly idle: { worker: Worker; timer: ReturnType<typeof setTimeout> }[] = [];
  private readonly queue: (() => void)[] = [];

  constructor(
    private readonly address: string,
    private free: number,
  ) {}

  async ask<Result>(work: unknown, transfer: Transferable[] = []): Promise<Result> {
    if (this.free > 0) this.free--;
    else await new Promise<void>((resolve) => this.queue.push(resolve));
    let worker: Worker | undefined;
    try {
      worker = await this.wake();
      const result = await talk<Result, never>(worker, work, transfer, {});
      this.rest(worker);
      return result;
    } catch (error) {
      // Whatever made it fail may still fill its memory.
      worker?.terminate();
      throw error;
    } finally {
      const next = this.queue.shift();
      if (next) next();
      else this.free++;
    }
  }

  private async wake(): Promise<Worker> {
    const rested = this.idle.pop();
    clearTimeout(rested?.timer);
    return rested?.worker ?? openWorker(this.address);
  }

  private rest(worker: Worker): void {
    const timer = setTimeout(() => {
      this.idle.splice(this.idle.indexOf(entry), 1);
      worker.terminate();
    }, IDLE_MS);
    const entry = { worker, timer };
    this.idle.push(entry);
  }
}

/** The worker's side. A failure travels back too: by itself, the one who waits would never hear of it. */
export function doWork<Work, Result, News = never>(
  work: (order: Work, tell: (news: News) => void) => Promise<Result>,
): void {
  // Also what a library fails to catch: its answer would never come.
  self.onunhandledrejection = (event) => {
    event.preventDefault();
    self.postMessage({ failure: String(event.reason) });
  };
  self.onmessage = async ({ data }: MessageEvent<Work>) => {
    const answer = await work(data, (news) => self.postMessage({ news })).then(
      (result) => ({ result }),
      (error) => ({ failure: String(error) }),
    );
    self.postMessage(answer);
  };
}

function talk<Result, News>(
  worker: Worker,
  work: unknown,
  transfer: Transferable[],
  { onNews, signal }: Waiting<News>,
): Promise<Result> {
  return new Promise<Result>((resolve, reject) => {
    signal?.throwIfAborted();
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true });
    worker.onmessage = ({ data }: MessageEvent<Answer<Result, News>>) => {
      if ('news' in data) onNews?.(data.news);
      else if ('result' in data) resolve(data.result);
      else reject(new Error(data.failure));
    };
    // Its code couldn't be had: that is the line's fault, not that of what it was to work on.
    worker.onerror = ({ message }) =>
      reject(message ? new Error(message) : new TypeError('The worker did not start'));
    worker.postMessage(work, transfer);
  });
}

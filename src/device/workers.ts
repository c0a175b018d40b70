import { fetchCode } from './fetchCode';

type Reply<Result, Update> = { result: Result } | { failure: string } | { update: Update };

interface TaskOptions<Update> {
  /** Called with progress and partial results before the final result. */
  onUpdate?: (update: Update) => void;
  /** Terminates the worker before it has finished. */
  signal?: AbortSignal;
}

async function startWorker(url: string): Promise<Worker> {
  await fetchCode([url]);
  return new Worker(url, { type: 'module' });
}

/** Runs one task in a new worker, and then terminates the worker to free its memory. */
export async function runInWorker<Result, Update = never>(
  url: string,
  input: unknown,
  options: TaskOptions<Update> = {},
): Promise<Result> {
  const worker = await startWorker(url);
  try {
    return await runTask<Result, Update>(worker, input, [], options);
  } finally {
    worker.terminate();
  }
}

/** Idle workers are terminated after this time to free their memory. */
const MAX_IDLE_MS = 10_000;

/** Distributes tasks over a few workers. Each worker runs one task at a time. */
export class WorkerPool {
  private readonly idle: { worker: Worker; timer: ReturnType<typeof setTimeout> }[] = [];
  private readonly queue: (() => void)[] = [];

  constructor(
    private readonly url: string,
    private freeSlots: number,
  ) {}

  async run<Result>(input: unknown, transfer: Transferable[] = []): Promise<Result> {
    if (this.freeSlots > 0) this.freeSlots--;
    else await new Promise<void>((resolve) => this.queue.push(resolve));
    let worker: Worker | undefined;
    try {
      worker = await this.acquireWorker();
      const result = await runTask<Result, never>(worker, input, transfer, {});
      this.releaseWorker(worker);
      return result;
    } catch (error) {
      // Don't reuse the worker: the failed task may have left data in its memory.
      worker?.terminate();
      throw error;
    } finally {
      const next = this.queue.shift();
      if (next) next();
      else this.freeSlots++;
    }
  }

  private async acquireWorker(): Promise<Worker> {
    const idle = this.idle.pop();
    clearTimeout(idle?.timer);
    return idle?.worker ?? startWorker(this.url);
  }

  private releaseWorker(worker: Worker): void {
    const timer = setTimeout(() => {
      this.idle.splice(this.idle.indexOf(entry), 1);
      worker.terminate();
    }, MAX_IDLE_MS);
    const entry = { worker, timer };
    this.idle.push(entry);
  }
}

/**
 * Called inside a worker: runs `work` with the input of each task, and sends back the result or error. The app
 * sends the next task only after this response, so a worker never runs two tasks at the same time.
 */
export function handleTasks<Input, Result, Update = never>(
  work: (input: Input, sendUpdate: (update: Update) => void) => Promise<Result>,
): void {
  // A library may cause an unhandled rejection. Without this listener, the task would never end.
  self.onunhandledrejection = (event) => {
    event.preventDefault();
    self.postMessage({ failure: String(event.reason) });
  };
  self.onmessage = async ({ data }: MessageEvent<Input>) => {
    try {
      const result = await work(data, (update) => self.postMessage({ update }));
      self.postMessage({ result });
    } catch (error) {
      self.postMessage({ failure: String(error) });
    }
  };
}

/** Sends a task to an idle worker, and waits for the response from `handleTasks`. */
function runTask<Result, Update>(
  worker: Worker,
  input: unknown,
  transfer: Transferable[],
  { onUpdate, signal }: TaskOptions<Update>,
): Promise<Result> {
  return new Promise<Result>((resolve, reject) => {
    signal?.throwIfAborted();
    const onAbort = () => reject(signal?.reason);
    signal?.addEventListener('abort', onAbort);
    worker.onmessage = ({ data }: MessageEvent<Reply<Result, Update>>) => {
      if ('update' in data) return onUpdate?.(data.update);
      // The signal may exist much longer. A listener left on it would keep the input files in memory.
      signal?.removeEventListener('abort', onAbort);
      if ('result' in data) resolve(data.result);
      else reject(new Error(data.failure));
    };
    // If the event has no message, the worker's code failed to load. Callers treat a TypeError as a network
    // error.
    worker.onerror = ({ message }) =>
      reject(message ? new Error(message) : new TypeError('The worker did not start'));
    worker.postMessage(input, transfer);
  });
}

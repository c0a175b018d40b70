import type { OpenedStore, StoreAnswer, StoreArgs, StoreOperation, StorePort } from './StorePort';
import type { Reply, Request } from './worker';

/**
 * Opens an account's database on the disk. It runs in a worker of its own, so that no query holds up the
 * page. Calls `onDiskFull` when from then on it keeps nothing for the next run.
 */
export async function openWorkerStore(
  uid: string,
  schemaVersion: number,
  onDiskFull = () => {},
): Promise<OpenedStore> {
  const store = new WorkerStore(onDiskFull);
  return { store, schemaVersion: await store.open(uid, schemaVersion) };
}

interface Waiting {
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

class WorkerStore implements StorePort {
  readonly closed: Promise<void>;
  private finish = () => {};
  private isClosing = false;
  private lastId = 0;
  private readonly waiting = new Map<number, Waiting>();
  /** None while the page rests. */
  private worker?: Worker;
  /** How the database is opened again after that. */
  private reopening: unknown[] = [];
  private isOnDisk = true;

  constructor(private readonly onDiskFull: () => void) {
    this.closed = new Promise((resolve) => {
      this.finish = resolve;
    });
    document.addEventListener('freeze', this.rest);
  }

  async open(uid: string, schemaVersion: number): Promise<number> {
    try {
      const opened = (await this.ask('open', [uid, schemaVersion])) as number;
      this.reopening = [uid, opened, true];
      return opened;
    } catch (error) {
      this.end('IM database is not open');
      throw error;
    }
  }

  async call<Name extends StoreOperation>(name: Name, ...args: StoreArgs<Name>): Promise<StoreAnswer<Name>> {
    return (await this.ask(name, args)) as StoreAnswer<Name>;
  }

  async close(): Promise<void> {
    if (this.isClosing) return this.closed;
    const closed = this.ask('close', []);
    this.isClosing = true;
    await closed;
    this.end('IM database is not open');
  }

  private ask(name: Request['name'], args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.isClosing) throw new Error('IM database is not open');
      const id = ++this.lastId;
      this.waiting.set(id, { resolve, reject });
      this.post({ id, name, args });
    });
  }

  /** Views hand in observable objects, which can't be sent to a worker: then copies go. */
  private post(request: Request): void {
    this.worker ??= this.start();
    try {
      this.worker.postMessage(request);
    } catch {
      this.worker.postMessage({ ...request, args: request.args.map(plain) });
    }
  }

  private start(): Worker {
    const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
    worker.addEventListener('message', ({ data }: MessageEvent<Reply>) => this.receive(data));
    worker.addEventListener('error', (event) => this.end(event.message));
    if (this.reopening.length > 0)
      worker.postMessage({ id: ++this.lastId, name: 'open', args: this.reopening });
    return worker;
  }

  /**
   * Browsers freeze a page that was long in the background, and its worker would keep the files from whoever
   * opens the app in another window.
   */
  private readonly rest = (): void => {
    if (this.waiting.size > 0 || !this.isOnDisk) return;
    this.worker?.terminate();
    this.worker = undefined;
  };

  private receive({ id, answer, error, isInMemory, isDiskFull }: Reply): void {
    if (isDiskFull) this.onDiskFull();
    if (isInMemory) this.isOnDisk = false;
    else if (id === 0) this.end('IM database is not open');
    const waiting = this.waiting.get(id);
    this.waiting.delete(id);
    if (error === undefined) waiting?.resolve(answer);
    else waiting?.reject(new Error(error));
  }

  private end(reason: string): void {
    this.isClosing = true;
    document.removeEventListener('freeze', this.rest);
    this.worker?.terminate();
    for (const { reject } of this.waiting.values()) reject(new Error(reason));
    this.waiting.clear();
    this.finish();
  }
}

function plain(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(plain);
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, plain(inner)]));
}

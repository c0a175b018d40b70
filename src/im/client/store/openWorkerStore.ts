import type { OpenedStore, StoreArgs, StoreOperation, StorePort, StoreResult } from './StorePort';
import type { Reply, Request } from './worker';

/**
 * Opens an account's database in a worker, so that queries don't block the page. If the disk is full, calls
 * `onDiskFull` and continues in memory: new messages are then lost when the app is closed.
 */
export async function openWorkerStore(
  uid: string,
  schemaVersion: number,
  onDiskFull = () => {},
): Promise<OpenedStore> {
  const store = new WorkerStore(onDiskFull);
  return { store, schemaVersion: await store.open(uid, schemaVersion) };
}

interface PendingCall {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

class WorkerStore implements StorePort {
  readonly closed: Promise<void>;
  private resolveClosed = () => {};
  private isClosing = false;
  private lastId = 0;
  private readonly pending = new Map<number, PendingCall>();
  /** Undefined while the page is frozen. The next call starts a new worker. */
  private worker?: Worker;
  /** The arguments with which a new worker opens the database again. */
  private reopenArgs: unknown[] = [];
  private isOnDisk = true;

  constructor(private readonly onDiskFull: () => void) {
    this.closed = new Promise((resolve) => {
      this.resolveClosed = resolve;
    });
    document.addEventListener('freeze', this.onFreeze);
  }

  async open(uid: string, schemaVersion: number): Promise<number> {
    try {
      const opened = (await this.request('open', [uid, schemaVersion])) as number;
      this.reopenArgs = [uid, opened, true];
      return opened;
    } catch (error) {
      this.terminate('IM database is not open');
      throw error;
    }
  }

  async call<Name extends StoreOperation>(name: Name, ...args: StoreArgs<Name>): Promise<StoreResult<Name>> {
    return (await this.request(name, args)) as StoreResult<Name>;
  }

  async close(): Promise<void> {
    if (this.isClosing) return this.closed;
    const closed = this.request('close', []);
    this.isClosing = true;
    await closed;
    this.terminate('IM database is not open');
  }

  private request(name: Request['name'], args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.isClosing) throw new Error('IM database is not open');
      const id = ++this.lastId;
      this.pending.set(id, { resolve, reject });
      this.post({ id, name, args });
    });
  }

  /** Views pass observable objects, which can't be sent to a worker. In that case, sends a plain copy. */
  private post(request: Request): void {
    this.worker ??= this.start();
    try {
      this.worker.postMessage(request);
    } catch {
      this.worker.postMessage({ ...request, args: request.args.map(toPlainValue) });
    }
  }

  private start(): Worker {
    const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
    worker.addEventListener('message', ({ data }: MessageEvent<Reply>) => this.onReply(data));
    worker.addEventListener('error', (event) => this.terminate(event.message));
    if (this.reopenArgs.length > 0)
      worker.postMessage({ id: ++this.lastId, name: 'open', args: this.reopenArgs });
    return worker;
  }

  /**
   * Browsers freeze pages that stay in the background. Until the page continues, its worker would lock the
   * database's files, and the app couldn't open them in another window.
   */
  private readonly onFreeze = (): void => {
    if (this.pending.size > 0 || !this.isOnDisk) return;
    this.worker?.terminate();
    this.worker = undefined;
  };

  private onReply({ id, result, error, isInMemory, isDiskFull }: Reply): void {
    if (isDiskFull) this.onDiskFull();
    if (isInMemory) this.isOnDisk = false;
    else if (id === 0) this.terminate('IM database is not open');
    const call = this.pending.get(id);
    this.pending.delete(id);
    if (error === undefined) call?.resolve(result);
    else call?.reject(new Error(error));
  }

  private terminate(reason: string): void {
    this.isClosing = true;
    document.removeEventListener('freeze', this.onFreeze);
    this.worker?.terminate();
    for (const { reject } of this.pending.values()) reject(new Error(reason));
    this.pending.clear();
    this.resolveClosed();
  }
}

function toPlainValue(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(toPlainValue);
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, toPlainValue(inner)]));
}

import type { OpenedStore, StoreArgs, StoreOperation, StorePort, StoreResult } from './StorePort';
import type { Request, WorkerMessage } from './worker';

const NOT_OPEN = 'IM database is not open';

interface StoreEvents {
  /** From now on, messages are stored only in memory, so new ones are lost when the app is closed. */
  onDiskFull?(): void;
  /**
   * The database couldn't be used any more and was replaced by an empty one. The chats must be loaded from the
   * server again.
   */
  onReplaced?(): void;
}

/** Opens an account's database in a worker, so that queries don't block the page. */
export async function openWorkerStore(
  uid: string,
  schemaVersion: number,
  events: StoreEvents = {},
): Promise<OpenedStore> {
  const store = new WorkerStore(events);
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
  /**
   * The request that opens the database again in a new worker. Undefined until the database has been opened.
   */
  private reopenRequest?: Request;
  private isOnDisk = true;

  constructor(private readonly events: StoreEvents) {
    this.closed = new Promise((resolve) => {
      this.resolveClosed = resolve;
    });
    document.addEventListener('freeze', this.onFreeze);
  }

  async open(uid: string, schemaVersion: number): Promise<number> {
    try {
      const openedVersion = (await this.request('open', [uid, schemaVersion])) as number;
      const isReopening = true;
      this.reopenRequest = { id: ++this.lastId, name: 'open', args: [uid, openedVersion, isReopening] };
      return openedVersion;
    } catch (error) {
      this.terminate(NOT_OPEN);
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
    this.terminate(NOT_OPEN);
  }

  private request(name: Request['name'], args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.isClosing) throw new Error(NOT_OPEN);
      const id = ++this.lastId;
      this.pending.set(id, { resolve, reject });
      this.post({ id, name, args });
    });
  }

  /**
   * Sends a request to the worker. If the arguments contain MobX observables, which can't be sent, sends a
   * plain copy instead.
   */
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
    worker.addEventListener('message', ({ data }: MessageEvent<WorkerMessage>) => this.onMessage(data));
    worker.addEventListener('error', (event) => this.terminate(event.message));
    if (this.reopenRequest) worker.postMessage(this.reopenRequest);
    return worker;
  }

  /**
   * Stops the worker when the browser freezes the page in the background. Otherwise the worker would keep the
   * database's files locked, and the app couldn't open them in another window.
   */
  private readonly onFreeze = (): void => {
    if (this.pending.size > 0 || !this.isOnDisk) return;
    this.worker?.terminate();
    this.worker = undefined;
  };

  private onMessage(message: WorkerMessage): void {
    switch (message.type) {
      case 'result':
        this.takePending(message.id)?.resolve(message.result);
        break;
      case 'error':
        this.takePending(message.id)?.reject(new Error(message.message));
        break;
      case 'closed':
        this.terminate(NOT_OPEN);
        break;
      case 'inMemory':
        this.isOnDisk = false;
        if (message.isDiskFull) this.events.onDiskFull?.();
        break;
      case 'replaced':
        this.events.onReplaced?.();
    }
  }

  private takePending(id: number): PendingCall | undefined {
    const call = this.pending.get(id);
    this.pending.delete(id);
    return call;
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

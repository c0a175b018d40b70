/**
 * The worker that runs the message database of one account.
 *
 * Only one worker at a time can open the database's files. When the app is opened in a second window, its
 * worker takes over the files, and the first window's worker closes the database and notifies its page.
 */
import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { DiskStore } from './DiskStore';
import { patchOpfs } from './opfs';
import type { StoreOperation } from './StorePort';

export interface Request {
  id: number;
  name: StoreOperation | 'open' | 'close';
  args: unknown[];
}

export type WorkerMessage =
  | { type: 'result'; id: number; result: unknown }
  | { type: 'error'; id: number; message: string }
  /** The database is closed, and this worker can't open it again. */
  | { type: 'closed' }
  /** From now on, the database exists only in memory. */
  | { type: 'inMemory'; isDiskFull: boolean }
  /** The database was replaced by an empty one while it was in use. */
  | { type: 'replaced' };

/** How long to wait for the database's lock. A terminated worker may still hold the lock for a moment. */
const LOCK_TIMEOUT_MS = 1500;

/** Requests run one after the other, even if one of them waits until disk space has been freed. */
let lastRequest: Promise<void> = Promise.resolve();
let store: DiskStore | undefined;

patchOpfs();

addEventListener('message', ({ data }: MessageEvent<Request>) => {
  lastRequest = lastRequest.then(() => handle(data));
});

async function handle({ id, name, args }: Request): Promise<void> {
  try {
    send({ type: 'result', id, result: await run(name, args) });
  } catch (error) {
    send({ type: 'error', id, message: error instanceof Error ? error.message : String(error) });
    // Tell the page that this worker can no longer be used. The page can try again with a new worker.
    if (name === 'open') send({ type: 'closed' });
  }
}

async function run(name: Request['name'], args: unknown[]): Promise<unknown> {
  if (name === 'open') return open(...(args as Parameters<typeof open>));
  if (name === 'close') return store?.close();
  if (!store) throw new Error('IM database is not open');
  return store.run(name, args);
}

/**
 * Opens the account's database, and returns the schema version. If the database is open in another window,
 * this worker takes it over. With `isReopening`, it gives up after `LOCK_TIMEOUT_MS` instead, and
 * notifies its page.
 */
async function open(uid: string, schemaVersion: number, isReopening = false): Promise<number> {
  await lockDatabase(`sv_${uid}`, isReopening);
  const sqlite = await sqlite3InitModule();
  store = new DiskStore(uid, sqlite, {
    onInMemory: (isDiskFull) => send({ type: 'inMemory', isDiskFull }),
    onReplaced: () => send({ type: 'replaced' }),
  });
  return store.open(schemaVersion);
}

/**
 * Resolves when this worker has the lock, and holds it until the worker ends. If another window steals the lock,
 * or if this worker doesn't get it in time, closes the database and notifies the page, which ends the worker.
 */
function lockDatabase(name: string, isReopening: boolean): Promise<void> {
  const options = isReopening ? { signal: AbortSignal.timeout(LOCK_TIMEOUT_MS) } : { steal: true };
  return new Promise((onLocked) => {
    const holdLock = () => {
      onLocked();
      return new Promise<never>(() => {});
    };
    navigator.locks.request(name, options, holdLock).catch(() => {
      store?.close();
      send({ type: 'closed' });
    });
  });
}

function send(message: WorkerMessage): void {
  postMessage(message);
}

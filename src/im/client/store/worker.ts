/**
 * The worker that runs the message database of one account.
 *
 * Only one worker at a time can open the database's files. When the app is opened in a second window, its
 * worker takes over the files, and the first window's worker closes the database and notifies its page.
 */
import sqlite3InitModule, { type SAHPoolUtil, type Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { patchOpfs, writeToDisk } from './opfs';
import { SqlHandle } from './SqlHandle';
import { StoreHost } from './StoreHost';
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
  | { type: 'inMemory'; isDiskFull: boolean };

interface Account {
  uid: string;
  sqlite: Sqlite3Static;
  /** Contains the database's files. Undefined if the browser can't open them. */
  pool?: SAHPoolUtil;
}

/** How long to wait for the database's lock. A terminated worker may still hold the lock for a moment. */
const LOCK_TIMEOUT_MS = 1500;

/** Requests run one after the other, even if one of them waits until disk space has been freed. */
let lastRequest: Promise<void> = Promise.resolve();
/** The account whose database was opened last. */
let account: Account | undefined;
let database: SqlHandle | undefined;
let host: StoreHost | undefined;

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
  if (name === 'close') return close();
  const runOperation = () => {
    if (!host) throw new Error('IM database is not open');
    return host.run(name, args);
  };
  try {
    return await writeToDisk(runOperation);
  } catch (error) {
    if (account && isDatabaseDamaged(account, error)) replaceDamaged(account, error);
    else if (account && isDiskUnusable(account, error)) continueInMemory(account, error);
    else throw error;
    return runOperation();
  }
}

/**
 * Opens the account's database, and returns the schema version. If the database is open in another window,
 * this worker takes it over. With `isReopening`, it gives up after `LOCK_TIMEOUT_MS` instead, and
 * notifies its page.
 */
async function open(uid: string, schemaVersion: number, isReopening = false): Promise<number> {
  const name = `sv_${uid}`;
  await lockDatabase(name, isReopening);
  const opening: Account = { uid, sqlite: await sqlite3InitModule() };
  account = opening;
  try {
    return await writeToDisk(async () => {
      // `writeToDisk` calls this function again after it has freed disk space. The first call may have opened
      // the database, so close it.
      close();
      const options = { directory: `im/${name}`, verbosity: 0, forceReinitIfPreviouslyFailed: true };
      opening.pool = await opening.sqlite.installOpfsSAHPoolVfs(options);
      return openOnDisk(opening, schemaVersion);
    });
  } catch (error) {
    continueInMemory(opening, error);
    return schemaVersion;
  }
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
      close();
      send({ type: 'closed' });
    });
  });
}

/**
 * Replaces the database with an empty one in memory until the app is restarted. The app can load the messages
 * from the server again.
 */
function continueInMemory({ uid, sqlite }: Account, reason: unknown): void {
  console.warn('The message database is stored only in memory:', reason);
  close();
  openHost(new SqlHandle(sqlite, new sqlite.oo1.DB(':memory:')), uid, 0);
  send({ type: 'inMemory', isDiskFull: isQuotaExceeded(reason) });
}

function openOnDisk(opening: Account, schemaVersion: number): number {
  try {
    return openFile(opening, schemaVersion);
  } catch (error) {
    if (!isDatabaseDamaged(opening, error)) throw error;
    return replaceDamaged(opening, error);
  }
}

/** Replaces the database with an empty one on disk. The next sync loads the messages from the server again. */
function replaceDamaged(damaged: Account, reason: unknown): number {
  console.warn('The message database is damaged and will be created again:', reason);
  close();
  damaged.pool!.unlink(pathOf(damaged));
  return openFile(damaged, 0);
}

function openFile(opening: Account, schemaVersion: number): number {
  const { uid, sqlite, pool } = opening;
  return openHost(new SqlHandle(sqlite, new pool!.OpfsSAHPoolDb(pathOf(opening))), uid, schemaVersion);
}

const pathOf = ({ uid }: Account) => `/sv_${uid}.db`;

function openHost(opened: SqlHandle, uid: string, schemaVersion: number): number {
  database = opened;
  // A write-ahead log makes transactions faster. With exclusive locking, it needs no shared memory.
  database.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL');
  host = new StoreHost(database, uid, schemaVersion);
  return host.schemaVersion;
}

/**
 * True if the disk is full, or if the browser has deleted the database's files, as private windows do after a
 * while.
 */
function isDiskUnusable({ sqlite }: Account, error: unknown): boolean {
  const code = resultCodeOf(sqlite, error);
  const { SQLITE_FULL, SQLITE_IOERR } = sqlite.capi;
  return isQuotaExceeded(error) || code === SQLITE_FULL || code === SQLITE_IOERR;
}

const isQuotaExceeded = (error: unknown) => (error as Error).name === 'QuotaExceededError';

function isDatabaseDamaged({ sqlite }: Account, error: unknown): boolean {
  const code = resultCodeOf(sqlite, error);
  const { SQLITE_CORRUPT, SQLITE_NOTADB } = sqlite.capi;
  return code === SQLITE_CORRUPT || code === SQLITE_NOTADB;
}

function resultCodeOf({ capi, SQLite3Error }: Sqlite3Static, error: unknown): number {
  const reason = error instanceof Error && error.cause ? error.cause : error;
  return reason instanceof SQLite3Error ? reason.resultCode & 0xff : capi.SQLITE_OK;
}

function close(): void {
  host = undefined;
  database?.close();
  database = undefined;
}

function send(message: WorkerMessage): void {
  postMessage(message);
}

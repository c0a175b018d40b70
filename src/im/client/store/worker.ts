/**
 * The worker that holds one account's database. Only this file knows that it is one.
 *
 * The browser gives a database's files to one worker at a time. Who signs in last gets them, as the server
 * keeps only the last connection of an account: the worker of the older page closes its database and says so.
 */
import sqlite3InitModule, { type SAHPoolUtil, type Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { writeWithEviction } from '@/device/storage/writeWithEviction';
import { SqliteHandle } from './SqlHandle';
import { StoreHost } from './StoreHost';
import type { StoreOperation } from './StorePort';

export interface Request {
  id: number;
  name: StoreOperation | 'open' | 'close';
  args: unknown[];
}

export interface Reply {
  /** 0 when nobody asked: the database is gone, or ends with this worker from now on. */
  id: number;
  answer?: unknown;
  error?: string;
  isInMemory?: true;
  isDiskFull?: boolean;
}

const RETRY_DELAY = 50;
const RETRIES = 200;
/** In ms: a worker that has just ended takes a moment to let go. */
const GRACE = 1500;

/** Requests run one after the other, also when one of them waits until the phone has space again. */
let lastRequest: Promise<void> = Promise.resolve();
let database: SqliteHandle | undefined;
let host: StoreHost | undefined;
/**
 * A full phone takes no message any more, and a private window forgets its files when nobody has written for
 * a while. The server has all messages: the database goes on in memory, and the next start tries the disk
 * again. False when something else went wrong.
 */
let leaveDisk = (_reason: unknown) => false;

addEventListener('message', ({ data }: MessageEvent<Request>) => {
  lastRequest = lastRequest.then(() => answer(data));
});

async function answer({ id, name, args }: Request): Promise<void> {
  try {
    reply({ id, answer: await run(name, args) });
  } catch (error) {
    reply({ id, error: error instanceof Error ? error.message : String(error) });
    // This worker will never have one, but the next may.
    if (name === 'open') reply({ id: 0 });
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
    if (!leaveDisk(error)) throw error;
    return runOperation();
  }
}

/** SQLite reports a full disk like any other failed write. */
const writeToDisk = <Result>(write: () => Result | Promise<Result>) =>
  writeWithEviction(async () => {
    hasNoSpace = false;
    try {
      return await write();
    } catch (error) {
      throw hasNoSpace ? new DOMException(String(error), 'QuotaExceededError') : error;
    }
  });

/**
 * Gives the schema's version. A page that `returns` takes the database from nobody who has opened it
 * meanwhile.
 */
async function open(uid: string, schemaVersion: number, returns = false): Promise<number> {
  const name = `sv_${uid}`;
  const forEver = new Promise<never>(() => {});
  navigator.locks
    .request(name, returns ? { signal: AbortSignal.timeout(GRACE) } : { steal: true }, () => forEver)
    .catch(() => {
      close();
      reply({ id: 0 });
    });
  const sqlite = await sqlite3InitModule();
  const goOnInMemory = (reason: unknown) => {
    console.warn('The message database lives in memory only:', reason);
    close();
    use(new SqliteHandle(sqlite, new sqlite.oo1.DB(':memory:')), uid, 0);
    reply({ id: 0, isInMemory: true, isDiskFull: isQuotaExceeded(reason) });
  };
  leaveDisk = (reason) => {
    const code = codeOf(sqlite, reason);
    const { SQLITE_FULL, SQLITE_IOERR } = sqlite.capi;
    const isLost = isQuotaExceeded(reason) || code === SQLITE_FULL || code === SQLITE_IOERR;
    if (isLost) goOnInMemory(reason);
    return isLost;
  };
  try {
    return await writeToDisk(async () => {
      // An earlier attempt may have opened the database before it ran out of space.
      close();
      const options = { directory: `im/${name}`, verbosity: 0, forceReinitIfPreviouslyFailed: true };
      const pool = await sqlite.installOpfsSAHPoolVfs(options);
      return openOnDisk(sqlite, pool, uid, schemaVersion);
    });
  } catch (error) {
    goOnInMemory(error);
    return schemaVersion;
  }
}

function openOnDisk(sqlite: Sqlite3Static, pool: SAHPoolUtil, uid: string, schemaVersion: number): number {
  const path = `/sv_${uid}.db`;
  const read = (storedVersion: number) =>
    use(new SqliteHandle(sqlite, new pool.OpfsSAHPoolDb(path)), uid, storedVersion);
  try {
    return read(schemaVersion);
  } catch (error) {
    if (!isDamage(sqlite, error)) throw error;
    // Nobody can read that file any more, and the server still has the messages.
    console.warn('The message database begins anew:', error);
    close();
    pool.unlink(path);
    return read(0);
  }
}

function use(opened: SqliteHandle, uid: string, schemaVersion: number): number {
  database = opened;
  // A transaction then waits for the disk once, not several times. With one user, the log needs no shared
  // memory.
  database.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL');
  host = new StoreHost(database, uid, schemaVersion);
  return host.schemaVersion;
}

const isQuotaExceeded = (error: unknown) => (error as Error).name === 'QuotaExceededError';

function isDamage(sqlite: Sqlite3Static, error: unknown): boolean {
  const code = codeOf(sqlite, error);
  return code === sqlite.capi.SQLITE_CORRUPT || code === sqlite.capi.SQLITE_NOTADB;
}

function codeOf({ capi, SQLite3Error }: Sqlite3Static, error: unknown): number {
  const reason = error instanceof Error && error.cause ? error.cause : error;
  return reason instanceof SQLite3Error ? reason.resultCode & 0xff : capi.SQLITE_OK;
}

interface WorkersFile extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<unknown>;
}

interface WorkersHandle {
  write(data: ArrayBufferView, options: object): number;
}

const { FileSystemSyncAccessHandle } = globalThis as unknown as Record<string, { prototype: WorkersHandle }>;
/**
 * Set once the browser has refused to write because the disk is full. SQLite reports that like any other
 * failure.
 */
let hasNoSpace = false;
/** What `write` returns in place of a length when the disk is full. */
const NO_SPACE = 2 ** 32 - 8;

// Some browsers lack these files. The database then stays in memory.
if (FileSystemSyncAccessHandle) {
  keepFolders();
  waitForLockedFiles();
  noticeFullDisk(FileSystemSyncAccessHandle.prototype);
}

/**
 * When SQLite can't open its files, it deletes their folder, and with it all messages. Nothing else here
 * deletes any.
 */
function keepFolders(): void {
  const { removeEntry } = FileSystemDirectoryHandle.prototype;
  FileSystemDirectoryHandle.prototype.removeEntry = async function (name, options) {
    if (!options?.recursive) await removeEntry.call(this, name, options);
  };
}

/**
 * The files of a page that was just closed stay locked for a moment. SQLite would give up at the first locked
 * file but keep the others open, and could then never open them again.
 */
function waitForLockedFiles(): void {
  const files = FileSystemFileHandle.prototype as WorkersFile;
  const { createSyncAccessHandle } = files;
  files.createSyncAccessHandle = async function () {
    for (let attempt = 1; ; attempt++) {
      try {
        return await createSyncAccessHandle.call(this);
      } catch (error) {
        if (attempt === RETRIES || (error as Error).name !== 'NoModificationAllowedError') throw error;
        await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY));
      }
    }
  };
}

function noticeFullDisk(handles: WorkersHandle): void {
  const { write } = handles;
  handles.write = function (...args) {
    const written = write.apply(this, args);
    hasNoSpace ||= written === NO_SPACE;
    return written;
  };
}

function close(): void {
  host = undefined;
  database?.close();
  database = undefined;
}

function reply(message: Reply): void {
  postMessage(message);
}

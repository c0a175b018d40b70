/**
 * The worker that holds one account's database. Only this file knows that it is one.
 *
 * The browser gives a database's files to one worker at a time. Who signs in last gets them, as the server keeps
 * only the last connection of an account: the worker of the older page closes its database and says so.
 */
import sqlite3InitModule, { type SAHPoolUtil, type Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { SqliteHandle } from './SqlHandle';
import { StoreHost } from './StoreHost';
import type { StoreOperation } from './StorePort';

export interface Request {
  id: number;
  name: StoreOperation | 'open' | 'close';
  args: unknown[];
}

export interface Reply {
  /** 0 when nobody asked: the database is gone. */
  id: number;
  answer?: unknown;
  error?: string;
}

const RETRY_DELAY = 50;
const RETRIES = 200;

/** A full phone still reads what it has, but would refuse each new message: better to know at once. */
const TAKE_SPACE =
  'CREATE TABLE space (taken); INSERT INTO space VALUES (zeroblob(100000)); DROP TABLE space';

let database: SqliteHandle | undefined;
let host: StoreHost | undefined;

addEventListener('message', async ({ data: { id, name, args } }: MessageEvent<Request>) => {
  try {
    reply({ id, answer: await run(name, args) });
  } catch (error) {
    reply({ id, error: error instanceof Error ? error.message : String(error) });
  }
});

function run(name: Request['name'], args: unknown[]): unknown {
  if (name === 'open') return open(...(args as [string, number]));
  if (name === 'close') return close();
  if (!host) throw new Error('IM database is not open');
  return host.run(name, args);
}

/** Gives the schema's version. */
async function open(uid: string, schemaVersion: number): Promise<number> {
  const name = `sv_${uid}`;
  const forEver = new Promise<never>(() => {});
  navigator.locks
    .request(name, { steal: true }, () => forEver)
    .catch(() => {
      close();
      reply({ id: 0 });
    });
  const sqlite = await sqlite3InitModule();
  try {
    return openOnDisk(sqlite, await openFiles(sqlite, name), uid, schemaVersion);
  } catch (error) {
    // Most likely the phone is full. The server has the messages, and the next start tries the disk again.
    console.warn('The message database lives in memory only:', error);
    close();
    use(new SqliteHandle(sqlite, new sqlite.oo1.DB(':memory:')), uid, 0);
    return schemaVersion;
  }
}

function openOnDisk(sqlite: Sqlite3Static, pool: SAHPoolUtil, uid: string, schemaVersion: number): number {
  const path = `/sv_${uid}.db`;
  const read = (storedVersion: number) => {
    const opened = new SqliteHandle(sqlite, new pool.OpfsSAHPoolDb(path));
    const version = use(opened, uid, storedVersion);
    opened.transaction(() => opened.exec(TAKE_SPACE));
    return version;
  };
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
  // A transaction then waits for the disk once, not several times. With one user, the log needs no shared memory.
  database.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL');
  host = new StoreHost(database, uid, schemaVersion);
  return host.schemaVersion;
}

function isDamage({ capi, SQLite3Error }: Sqlite3Static, error: unknown): boolean {
  const reason = error instanceof Error && error.cause ? error.cause : error;
  const code = reason instanceof SQLite3Error ? reason.resultCode & 0xff : capi.SQLITE_OK;
  return code === capi.SQLITE_CORRUPT || code === capi.SQLITE_NOTADB;
}

/** The files of a page that has just gone, or that gives them up, take a moment to come free. */
async function openFiles(sqlite: Sqlite3Static, name: string) {
  // Without `preserveOnInitFailure`, a failure to open the files deletes them, and with them all messages.
  const options = { directory: `im/${name}`, preserveOnInitFailure: true, verbosity: 0 };
  for (let attempt = 1; ; attempt++) {
    try {
      return await sqlite.installOpfsSAHPoolVfs({ ...options, name: `files${attempt}` });
    } catch (error) {
      if (attempt === RETRIES || (error as Error).name === 'QuotaExceededError') throw error;
      await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY));
    }
  }
}

function close(): void {
  host = undefined;
  database?.close();
  database = undefined;
}

function reply(message: Reply): void {
  postMessage(message);
}

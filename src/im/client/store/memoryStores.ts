/*
 * Keeps one `SqlHandle` per `uid` and wraps it in a new `StoreHost` on each open, so the caller
 * must pass back the `schemaVersion` from the previous open.
 */
import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { SqlHandle } from './SqlHandle';
import { StoreHost } from './StoreHost';
import type { OpenStore, StoreArgs, StoreOperation, StorePort, StoreResult } from './StorePort';

const loading = sqlite3InitModule();

/** In-memory databases for tests. When an account's database is opened again, it still contains its data. */
export function memoryStores(): OpenStore {
  const databases = new Map<string, SqlHandle>();
  return async (uid, storedVersion) => {
    const sqlite = await loading;
    // Nothing is awaited between `get` and `set`, so two simultaneous opens of an account share
    // one database.
    const database = databases.get(uid) ?? new SqlHandle(sqlite, new sqlite.oo1.DB(':memory:'));
    databases.set(uid, database);
    const host = new StoreHost(database, uid, storedVersion);
    return { store: new MemoryStore(host), schemaVersion: host.schemaVersion };
  };
}

class MemoryStore implements StorePort {
  readonly closed: Promise<void>;
  private isClosed = false;
  private finish = () => {};

  constructor(private readonly host: StoreHost) {
    this.closed = new Promise((resolve) => {
      this.finish = resolve;
    });
  }

  async call<Name extends StoreOperation>(name: Name, ...args: StoreArgs<Name>): Promise<StoreResult<Name>> {
    // In an `async` method, this error rejects the promise, as `StorePort` demands for later
    // calls.
    if (this.isClosed) throw new Error('IM database is not open');
    return this.host.run(name, args) as StoreResult<Name>;
  }

  async close(): Promise<void> {
    // The `SqlHandle` stays open, because the next open uses it again.
    this.isClosed = true;
    this.finish();
  }
}

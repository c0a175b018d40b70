/*
 * Migrates an account's database before creating the store on it, then runs each named `ImStore`
 * method in a transaction of its own.
 */
import { ImStore } from './ImStore';
import { migrate } from './migrate';
import type { SqlHandle } from './SqlHandle';
import type { StoreOperation } from './StorePort';
import { schemaScripts } from './sql';

/** Runs the calls of a `StorePort` on the database. */
export class StoreHost {
  readonly schemaVersion: number;
  private readonly store: ImStore;

  constructor(
    private readonly db: SqlHandle,
    uid: string,
    schemaVersion: number,
  ) {
    this.schemaVersion = migrate(db, schemaScripts, schemaVersion);
    this.store = new ImStore(db, uid);
  }

  run(name: StoreOperation, args: unknown[]): unknown {
    const operation = this.store[name] as (...args: unknown[]) => unknown;
    // `apply` passes the store as `this`, which the method lost when it was looked up by name.
    return this.db.transaction(() => operation.apply(this.store, args));
  }
}

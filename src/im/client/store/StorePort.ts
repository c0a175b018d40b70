import type { ImStore } from './ImStore';

export type StoreOperation = keyof ImStore;
export type StoreArgs<Name extends StoreOperation> = Parameters<ImStore[Name]>;
export type StoreResult<Name extends StoreOperation> = ReturnType<ImStore[Name]>;

/** Access to one account's open message database, which may run in a worker. */
export interface StorePort {
  /** Calls a method of `ImStore` in a transaction. If it fails, nothing is changed. */
  call<Name extends StoreOperation>(name: Name, ...args: StoreArgs<Name>): Promise<StoreResult<Name>>;
  /** Closes the database when all earlier calls have finished. Later calls are rejected. */
  close(): Promise<void>;
  /** Resolves when the database is closed, for example because another window has opened it. */
  readonly closed: Promise<void>;
}

export interface OpenedStore {
  store: StorePort;
  /** Pass this version to `OpenStore` the next time the account's database is opened. */
  schemaVersion: number;
}

export type OpenStore = (uid: string, schemaVersion: number) => Promise<OpenedStore>;

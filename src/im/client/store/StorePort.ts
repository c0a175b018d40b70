import type { ImStore } from './ImStore';

export type StoreOperation = keyof ImStore;
export type StoreArgs<Name extends StoreOperation> = Parameters<ImStore[Name]>;
export type StoreAnswer<Name extends StoreOperation> = ReturnType<ImStore[Name]>;

/** One account's open message database, wherever it runs. */
export interface StorePort {
  /** Runs one operation of `ImStore`, as a whole or not at all. */
  call<Name extends StoreOperation>(name: Name, ...args: StoreArgs<Name>): Promise<StoreAnswer<Name>>;
  /** Finishes the calls made before and refuses later ones. */
  close(): Promise<void>;
  /** Resolves when the store can be used no more, whoever closed it. */
  readonly closed: Promise<void>;
}

export interface OpenedStore {
  store: StorePort;
  /** To be handed in when the account's database is opened the next time. */
  schemaVersion: number;
}

export type OpenStore = (uid: string, schemaVersion: number) => Promise<OpenedStore>;

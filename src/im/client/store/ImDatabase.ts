import type { ImOptions } from '../ImOptions';
import type { Preferences } from '../ports';
import type { OpenStore, StoreArgs, StoreOperation, StorePort, StoreResult } from './StorePort';

interface PendingOpen {
  uid: string;
  opened: Promise<boolean>;
}

/**
 * Opens and closes the message database of the signed-in account. Opening and closing run one after the
 * other, so that the databases of two accounts are never open at the same time.
 */
export class ImDatabase {
  private store?: StorePort;
  private storeUid = '';
  /** Changes whenever a database is opened or closed, so that an outdated `open` can stop. */
  private generation = 0;
  private pending?: PendingOpen;
  private lastStep: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly options: () => ImOptions,
    private readonly openStore: OpenStore,
    private readonly preferences: Preferences,
  ) {}

  get currentDb(): StorePort | undefined {
    return this.storeUid === this.options().uid ? this.store : undefined;
  }

  get isOpenForCurrentUser(): boolean {
    return this.currentDb !== undefined;
  }

  /** Opens the account's database. Returns false if the account has logged out or changed in the meantime. */
  async openImDatabase(): Promise<boolean> {
    const { uid } = this.options();
    if (uid === '') throw new Error('Cannot open IM database without an account');
    if (!/^[\w-]+$/.test(uid)) throw new Error('Cannot open IM database for an account with this id');
    if (this.isOpenForCurrentUser) return true;
    if (this.pending?.uid === uid) return this.pending.opened;
    const generation = ++this.generation;
    const opened = this.enqueue(() => this.open(uid, generation));
    const pending = { uid, opened };
    this.pending = pending;
    try {
      return await opened;
    } finally {
      if (this.pending === pending) this.pending = undefined;
    }
  }

  async closeImDatabase(): Promise<void> {
    this.generation++;
    this.pending = undefined;
    const store = this.release();
    await this.enqueue(async () => store?.close());
  }

  /**
   * Calls a method of `ImStore`. Returns undefined if no database is open, or if the account changes during
   * the call.
   */
  async call<Name extends StoreOperation>(
    name: Name,
    ...args: StoreArgs<Name>
  ): Promise<StoreResult<Name> | undefined> {
    const store = this.currentDb;
    try {
      const result = await store?.call(name, ...args);
      return store === this.currentDb ? result : undefined;
    } catch (error) {
      if (store !== this.currentDb) return undefined;
      throw error;
    }
  }

  /**
   * Call this between the steps of a longer operation. Throws if the account has changed since the operation
   * started.
   */
  assertCurrent(store: StorePort, work: string): void {
    if (this.currentDb !== store) throw new Error(`IM account changed during ${work}`);
  }

  private async open(uid: string, generation: number): Promise<boolean> {
    const isOutdated = () => generation !== this.generation || uid !== this.options().uid;
    if (isOutdated()) return false;
    await this.release()?.close();
    const versionKey = `sv_max_sql_version_${uid}`;
    const storedVersion = Number(await this.preferences.get(versionKey)) || 0;
    const { store, schemaVersion } = await this.openStore(uid, storedVersion);
    await this.preferences.set(versionKey, String(schemaVersion));
    if (isOutdated()) {
      await store.close();
      return false;
    }
    this.store = store;
    this.storeUid = uid;
    void store.closed.then(() => {
      if (this.store === store) this.release();
    });
    return true;
  }

  private release(): StorePort | undefined {
    const { store } = this;
    this.store = undefined;
    this.storeUid = '';
    return store;
  }

  /** Runs a step after all earlier ones, even if they have failed. */
  private enqueue<T>(step: () => Promise<T>): Promise<T> {
    const done = this.lastStep.then(step);
    this.lastStep = done.catch(() => {});
    return done;
  }
}

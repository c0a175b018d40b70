import type { ImOptions } from '../ImOptions';
import type { Preferences } from '../ports';
import type { OpenStore, StoreArgs, StoreOperation, StorePort, StoreResult } from './StorePort';

/** An account's database that is being opened. */
interface Opening {
  readonly uid: string;
  /** Resolves with false if the account has logged out or changed in the meantime. */
  readonly result: Promise<boolean>;
}

/**
 * Opens and closes the message database of the signed-in account. Opening and closing run one after the
 * other, so that the databases of two accounts are never open at the same time.
 */
export class ImDatabase {
  /** The open database. Its account may have logged out in the meantime. */
  private opened?: { readonly uid: string; readonly store: StorePort };
  /** Changes as soon as this database is no longer wanted, so that `open` can stop. */
  private opening?: Opening;
  private lastStep: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly options: () => ImOptions,
    private readonly openStore: OpenStore,
    private readonly preferences: Preferences,
  ) {}

  get currentDb(): StorePort | undefined {
    return this.opened?.uid === this.options().uid ? this.opened.store : undefined;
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
    if (this.opening?.uid === uid) return this.opening.result;
    const opening: Opening = { uid, result: this.enqueue(() => this.open(opening)) };
    this.opening = opening;
    try {
      return await opening.result;
    } finally {
      if (this.opening === opening) this.opening = undefined;
    }
  }

  async closeImDatabase(): Promise<void> {
    this.opening = undefined;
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

  private async open(opening: Opening): Promise<boolean> {
    const { uid } = opening;
    const isOutdated = () => opening !== this.opening || uid !== this.options().uid;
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
    this.opened = { uid, store };
    void store.closed.then(() => {
      if (this.opened?.store === store) this.release();
    });
    return true;
  }

  private release(): StorePort | undefined {
    const store = this.opened?.store;
    this.opened = undefined;
    return store;
  }

  /** Runs a step after all earlier ones, even if they have failed. */
  private enqueue<T>(step: () => Promise<T>): Promise<T> {
    const done = this.lastStep.then(step);
    this.lastStep = done.catch(() => {});
    return done;
  }
}

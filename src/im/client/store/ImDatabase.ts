import type { ImOptions } from '../ImOptions';
import type { Preferences } from '../ports';
import type { OpenStore, StoreAnswer, StoreArgs, StoreOperation, StorePort } from './StorePort';

interface PendingOpen {
  uid: string;
  opened: Promise<boolean>;
}

/**
 * Holds the signed-in account's message database. Opening and closing wait for each other, so that two
 * accounts are never open at once, and a store is handed out only to the account that it belongs to.
 */
export class ImDatabase {
  private store?: StorePort;
  private storeUid = '';
  /** Changed by every opening and closing: work that finds another value is stale. */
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

  /** Gives false when the account changed or left while its database was being opened. */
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
   * Runs an operation on the current account's store. Without one, or when the account leaves meanwhile,
   * nothing happens and there is no answer.
   */
  async call<Name extends StoreOperation>(
    name: Name,
    ...args: StoreArgs<Name>
  ): Promise<StoreAnswer<Name> | undefined> {
    const store = this.currentDb;
    try {
      const answer = await store?.call(name, ...args);
      return store === this.currentDb ? answer : undefined;
    } catch (error) {
      if (store !== this.currentDb) return undefined;
      throw error;
    }
  }

  /** For the steps of longer work: the store must still be the one that the work began with. */
  assertCurrent(store: StorePort, work: string): void {
    if (this.currentDb !== store) throw new Error(`IM account changed during ${work}`);
  }

  private async open(uid: string, generation: number): Promise<boolean> {
    const isOvertaken = () => generation !== this.generation || uid !== this.options().uid;
    if (isOvertaken()) return false;
    await this.release()?.close();
    const versionKey = `sv_max_sql_version_${uid}`;
    const storedVersion = Number(await this.preferences.get(versionKey)) || 0;
    const { store, schemaVersion } = await this.openStore(uid, storedVersion);
    await this.preferences.set(versionKey, String(schemaVersion));
    if (isOvertaken()) {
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

  /** Runs a step after all earlier ones, whether they succeeded or not. */
  private enqueue<T>(step: () => Promise<T>): Promise<T> {
    const done = this.lastStep.then(step);
    this.lastStep = done.catch(() => {});
    return done;
  }
}

import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { writeToDisk } from './opfs';
import { SqlHandle } from './SqlHandle';
import { StoreHost } from './StoreHost';
import type { StoreOperation } from './StorePort';

interface DiskStoreEvents {
  /** From now on, the database exists only in memory. */
  onInMemory(isDiskFull: boolean): void;
  /** The database was replaced by an empty one while it was in use. */
  onReplaced(): void;
}

/**
 * The message database of one account. If its file is damaged, it is replaced with an empty one. If the disk is
 * full or can't be used, an empty database in memory replaces it until the app is restarted. In both cases, the
 * app can load the messages from the server again.
 */
export class DiskStore {
  /** Contains the database's files. Undefined if the browser can't open them. */
  private pool?: SAHPoolUtil;
  private database?: SqlHandle;
  private host?: StoreHost;

  constructor(
    private readonly uid: string,
    private readonly sqlite: Sqlite3Static,
    private readonly events: DiskStoreEvents,
  ) {}

  /** Returns the new schema version. */
  async open(schemaVersion: number): Promise<number> {
    try {
      return await writeToDisk(async () => {
        // `writeToDisk` calls this function again after it has freed disk space. The first call may have opened
        // the database, so close it.
        this.close();
        const directory = `im/sv_${this.uid}`;
        const options = { directory, verbosity: 0, forceReinitIfPreviouslyFailed: true };
        this.pool = await this.sqlite.installOpfsSAHPoolVfs(options);
        return this.openOrReplace(schemaVersion);
      });
    } catch (error) {
      this.continueInMemory(error);
      return schemaVersion;
    }
  }

  /** Calls a method of `ImStore`. */
  async run(name: StoreOperation, args: unknown[]): Promise<unknown> {
    try {
      return await writeToDisk(() => this.runNow(name, args));
    } catch (error) {
      this.replaceUnusable(error);
      this.events.onReplaced();
      return this.runNow(name, args);
    }
  }

  close(): void {
    this.host = undefined;
    this.database?.close();
    this.database = undefined;
  }

  private runNow(name: StoreOperation, args: unknown[]): unknown {
    if (!this.host) throw new Error('IM database is not open');
    return this.host.run(name, args);
  }

  private openOrReplace(schemaVersion: number): number {
    try {
      return this.openFile(schemaVersion);
    } catch (error) {
      if (!this.isDamaged(error)) throw error;
      return this.replaceDamaged(error);
    }
  }

  /** Replaces a database that can no longer be used. Rethrows errors that have another cause. */
  private replaceUnusable(error: unknown): void {
    if (this.isDiskUnusable(error)) this.continueInMemory(error);
    else if (this.isDamaged(error)) this.replaceDamagedInUse(error);
    else throw error;
  }

  private replaceDamagedInUse(reason: unknown): void {
    try {
      this.replaceDamaged(reason);
    } catch (error) {
      // If the browser has deleted the files, SQLite reads garbage from them and can't create new ones.
      this.continueInMemory(error);
    }
  }

  private replaceDamaged(reason: unknown): number {
    console.warn('The message database is damaged and will be created again:', reason);
    this.close();
    this.pool!.unlink(this.path);
    return this.openFile(0);
  }

  private continueInMemory(reason: unknown): void {
    console.warn('The message database is stored only in memory:', reason);
    this.close();
    this.start(new SqlHandle(this.sqlite, new this.sqlite.oo1.DB(':memory:')), 0);
    this.events.onInMemory(isQuotaExceeded(reason));
  }

  private get path(): string {
    return `/sv_${this.uid}.db`;
  }

  private openFile(schemaVersion: number): number {
    return this.start(new SqlHandle(this.sqlite, new this.pool!.OpfsSAHPoolDb(this.path)), schemaVersion);
  }

  private start(database: SqlHandle, schemaVersion: number): number {
    this.database = database;
    // A write-ahead log makes transactions faster. With exclusive locking, it needs no shared memory.
    database.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL');
    this.host = new StoreHost(database, this.uid, schemaVersion);
    return this.host.schemaVersion;
  }

  private isDamaged(error: unknown): boolean {
    const { SQLITE_CORRUPT, SQLITE_NOTADB } = this.sqlite.capi;
    return this.hasCode(error, [SQLITE_CORRUPT, SQLITE_NOTADB]);
  }

  /**
   * True if the disk is full, or if the browser has deleted the database's files, as private windows do after a
   * while.
   */
  private isDiskUnusable(error: unknown): boolean {
    const { SQLITE_FULL, SQLITE_IOERR } = this.sqlite.capi;
    return isQuotaExceeded(error) || this.hasCode(error, [SQLITE_FULL, SQLITE_IOERR]);
  }

  /** Whether SQLite has reported one of these errors, possibly during a migration. */
  private hasCode(error: unknown, codes: readonly number[]): boolean {
    const reason = error instanceof Error && error.cause ? error.cause : error;
    if (!(reason instanceof this.sqlite.SQLite3Error)) return false;
    // The higher bits contain details about the error.
    return codes.includes(reason.resultCode & 0xff);
  }
}

const isQuotaExceeded = (error: unknown) => (error as Error).name === 'QuotaExceededError';

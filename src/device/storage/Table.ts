import { connect, result, type TableName } from './database';
import { writeWithEviction } from './writeWithEviction';

/** A key-value table in the phone's storage. Completed writes survive even if the app is killed. */
export interface Table<Value> {
  read(key: string): Promise<Value | undefined>;
  readAll(): Promise<Map<string, Value>>;
  keys(): Promise<string[]>;
  /** Writes either all entries or none. */
  write(entries: ReadonlyMap<string, Value>): Promise<void>;
  /** Writes a new entry. Rejects if the key already has a value. */
  add(key: string, value: Value): Promise<void>;
  remove(keys: readonly string[]): Promise<void>;
}

export async function openTable<Value>(name: TableName): Promise<Table<Value>> {
  await connect();
  return new IndexedTable(name);
}

class IndexedTable<Value> implements Table<Value> {
  /** Identifies the latest unfinished change of each key. */
  private readonly latestChanges = new Map<string, symbol>();

  constructor(private readonly name: TableName) {}

  async read(key: string): Promise<Value | undefined> {
    return result<Value | undefined>((await this.openForReading()).get(key));
  }

  async readAll(): Promise<Map<string, Value>> {
    const values = await this.openForReading();
    const [keys, all] = await Promise.all([result(values.getAllKeys()), result<Value[]>(values.getAll())]);
    return new Map(keys.map((key, index) => [key as string, all[index]!]));
  }

  async keys(): Promise<string[]> {
    return (await result((await this.openForReading()).getAllKeys())) as string[];
  }

  write(entries: ReadonlyMap<string, Value>): Promise<void> {
    return this.change([...entries.keys()], (values, key) => values.put(entries.get(key), key));
  }

  add(key: string, value: Value): Promise<void> {
    return this.change([key], (values) => values.add(value, key));
  }

  remove(keys: readonly string[]): Promise<void> {
    return this.change(keys, (values, key) => values.delete(key));
  }

  private async openForReading(): Promise<IDBObjectStore> {
    return (await connect()).transaction(this.name).objectStore(this.name);
  }

  private async change(keys: readonly string[], changeKey: ChangeKey): Promise<void> {
    const change = Symbol();
    for (const key of keys) this.latestChanges.set(key, change);
    const isLatest = (key: string) => this.latestChanges.get(key) === change;
    try {
      // Leave out keys that were changed again in the meantime: a retry must not overwrite the later change.
      await writeWithEviction(() => this.commit(keys.filter(isLatest), changeKey));
    } finally {
      for (const key of keys.filter(isLatest)) this.latestChanges.delete(key);
    }
  }

  private async commit(keys: readonly string[], changeKey: ChangeKey): Promise<void> {
    const database = await connect();
    return new Promise((resolve, reject) => {
      const transaction = database.transaction(this.name, 'readwrite');
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error);
      try {
        const values = transaction.objectStore(this.name);
        for (const key of keys) changeKey(values, key);
      } catch (error) {
        transaction.abort();
        throw error;
      }
      // Without an explicit commit, the change is often lost if the page is closed now.
      transaction.commit();
    });
  }
}

type ChangeKey = (values: IDBObjectStore, key: string) => void;

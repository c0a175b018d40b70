/** A named part of the phone's storage that holds values by key. What was written outlives a killed app. */
export interface Table<Value> {
  read(key: string): Promise<Value | undefined>;
  readAll(): Promise<Map<string, Value>>;
  keys(): Promise<string[]>;
  /** All of the entries or, if it fails, none. */
  write(entries: ReadonlyMap<string, Value>): Promise<void>;
  remove(keys: readonly string[]): Promise<void>;
}

const VALUES = 'values';

export async function openTable<Value>(name: string): Promise<Table<Value>> {
  const opening = indexedDB.open(name);
  opening.onupgradeneeded = () => opening.result.createObjectStore(VALUES);
  return new IndexedTable(await result(opening));
}

class IndexedTable<Value> implements Table<Value> {
  constructor(private readonly database: IDBDatabase) {}

  read(key: string): Promise<Value | undefined> {
    return result<Value | undefined>(this.values().get(key));
  }

  async readAll(): Promise<Map<string, Value>> {
    const values = this.values();
    const [keys, all] = await Promise.all([result(values.getAllKeys()), result<Value[]>(values.getAll())]);
    return new Map(keys.map((key, index) => [key as string, all[index]!]));
  }

  async keys(): Promise<string[]> {
    return (await result(this.values().getAllKeys())) as string[];
  }

  write(entries: ReadonlyMap<string, Value>): Promise<void> {
    return this.change((values) => {
      for (const [key, value] of entries) values.put(value, key);
    });
  }

  remove(keys: readonly string[]): Promise<void> {
    return this.change((values) => {
      for (const key of keys) values.delete(key);
    });
  }

  private values(): IDBObjectStore {
    return this.database.transaction(VALUES).objectStore(VALUES);
  }

  private change(make: (values: IDBObjectStore) => void): Promise<void> {
    return new Promise((resolve, reject) => {
      const transaction = this.database.transaction(VALUES, 'readwrite');
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error);
      try {
        make(transaction.objectStore(VALUES));
      } catch (error) {
        transaction.abort();
        throw error;
      }
      // Without it a page that is closed now would often take the change back.
      transaction.commit();
    });
  }
}

const result = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

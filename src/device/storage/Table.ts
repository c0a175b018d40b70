/** A named part of the phone's storage that holds values by key. What was written outlives a killed app. */
export interface Table<Value> {
  read(key: string): Promise<Value | undefined>;
  readAll(): Promise<Map<string, Value>>;
  keys(): Promise<string[]>;
  /** All of the entries or, if it fails, none. */
  write(entries: ReadonlyMap<string, Value>): Promise<void>;
  remove(keys: readonly string[]): Promise<void>;
}

/** New ones go to the end: their number is the version of the database. */
const names = [
  'identity',
  'preferences',
  'protected',
  'keys',
  'api_cache',
  'im_user',
  'files',
  'gallery',
] as const;
type TableName = (typeof names)[number];

let database: Promise<IDBDatabase> | undefined;

export async function openTable<Value>(name: TableName): Promise<Table<Value>> {
  await connect();
  return new IndexedTable(name);
}

function connect(): Promise<IDBDatabase> {
  database ??= openDatabase().catch((error) => {
    database = undefined;
    throw error;
  });
  return database;
}

/** One for all tables: each database opened at the start would hold up the first screen. */
async function openDatabase(): Promise<IDBDatabase> {
  const opening = indexedDB.open('quon', names.length);
  opening.onupgradeneeded = ({ oldVersion }) => {
    for (const name of names.slice(oldVersion)) opening.result.createObjectStore(name);
  };
  const opened = await result(opening).catch((error: DOMException) => {
    // The phone went back to an older app. A newer one has more tables, but these are among them.
    if (error.name === 'VersionError') return result(indexedDB.open('quon'));
    throw error;
  });
  // The next one who needs it opens another.
  const forget = () => {
    database = undefined;
  };
  // A browser ends the connection when a write finds the disk full, and would then not even read any more.
  opened.onclose = forget;
  const letGo = () => {
    opened.close();
    forget();
  };
  // Another window brings a newer app with more tables, though its user may go on in this one.
  opened.onversionchange = letGo;
  // It would wait without end for a page that the browser has frozen.
  document.addEventListener('freeze', letGo, { once: true });
  return opened;
}

class IndexedTable<Value> implements Table<Value> {
  constructor(private readonly name: TableName) {}

  async read(key: string): Promise<Value | undefined> {
    return result<Value | undefined>((await this.values()).get(key));
  }

  async readAll(): Promise<Map<string, Value>> {
    const values = await this.values();
    const [keys, all] = await Promise.all([result(values.getAllKeys()), result<Value[]>(values.getAll())]);
    return new Map(keys.map((key, index) => [key as string, all[index]!]));
  }

  async keys(): Promise<string[]> {
    return (await result((await this.values()).getAllKeys())) as string[];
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

  private async values(): Promise<IDBObjectStore> {
    return (await connect()).transaction(this.name).objectStore(this.name);
  }

  private async change(make: (values: IDBObjectStore) => void): Promise<void> {
    const opened = await connect();
    return new Promise((resolve, reject) => {
      const transaction = opened.transaction(this.name, 'readwrite');
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error);
      try {
        make(transaction.objectStore(this.name));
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

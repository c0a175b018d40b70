/** Add new tables at the end: the number of tables is the version of the database. */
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
export type TableName = (typeof names)[number];

let database: Promise<IDBDatabase> | undefined;

/**
 * Returns the open connection, or opens one. Don't store the result, because the browser may close the
 * connection at any time.
 */
export function connect(): Promise<IDBDatabase> {
  database ??= openDatabase().catch((error) => {
    database = undefined;
    throw error;
  });
  return database;
}

/** All tables share one database. Opening several would delay the first screen. */
async function openDatabase(): Promise<IDBDatabase> {
  const opening = indexedDB.open('quon', names.length);
  opening.onupgradeneeded = ({ oldVersion }) => {
    for (const name of names.slice(oldVersion)) opening.result.createObjectStore(name);
  };
  const opened = await result(opening).catch((error: DOMException) => {
    // If a newer version of the app has created the database, open it without a version number. The newer
    // database contains all tables of this version.
    if (error.name === 'VersionError') return result(indexedDB.open('quon'));
    throw error;
  });
  /** Makes the next request open a new connection. */
  const reset = () => {
    database = undefined;
  };
  // Browsers close the connection when the disk is full, but a new connection can still read data.
  opened.onclose = reset;
  const disconnect = () => {
    opened.close();
    reset();
  };
  // A newer version of the app in another window can't add its tables while this connection is open.
  opened.onversionchange = disconnect;
  // Close the connection before the page is frozen. A frozen page can't react to `versionchange`, and another
  // window would wait for it forever.
  document.addEventListener('freeze', disconnect, { once: true });
  return opened;
}

export const result = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

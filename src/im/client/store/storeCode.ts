import wasmAddress from '@sqlite.org/sqlite-wasm/sqlite3.wasm?url';
import workerAddress from './worker?worker&url';

/** The addresses of what the database's worker runs. */
export const storeCode = [workerAddress, wasmAddress];

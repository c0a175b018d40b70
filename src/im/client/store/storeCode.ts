import wasmAddress from '@sqlite.org/sqlite-wasm/sqlite3.wasm?url';
import workerAddress from './worker?worker&url';

/** The URLs of the database worker's code. Download them with `fetchCode` before starting the worker. */
export const storeCode = [workerAddress, wasmAddress];

/** Workarounds for the browser's origin private file system (OPFS), in which SQLite stores the database. */
import { writeWithEviction } from '@/device/storage/writeWithEviction';

/** The attempts to open a locked file. Together, they take at least 10 s. */
const MAX_ATTEMPTS = 200;
const RETRY_DELAY_MS = 50;

interface FileHandle extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<unknown>;
}

interface SyncAccessHandle {
  write(data: ArrayBufferView, options: object): number;
}

// TypeScript doesn't know this class, which exists only in workers.
const { FileSystemSyncAccessHandle } = globalThis as unknown as Record<
  string,
  { prototype: SyncAccessHandle }
>;
/** Whether the disk was full during the current call to `writeToDisk`. */
let hasDiskFullError = false;
/** The browser's `write` returns this number instead of a length if the disk is full. */
const DISK_FULL_RESULT = 2 ** 32 - 8;

/** Call this before SQLite opens its files. Browsers without OPFS store the database in memory. */
export function patchOpfs(): void {
  if (!FileSystemSyncAccessHandle) return;
  preventFolderDeletion();
  waitForLockedFiles();
  detectFullDisk(FileSystemSyncAccessHandle.prototype);
}

/** Turns SQLite's general error for a full disk into the one that `writeWithEviction` expects. */
export const writeToDisk = <Result>(write: () => Result | Promise<Result>) =>
  writeWithEviction(async () => {
    hasDiskFullError = false;
    try {
      return await write();
    } catch (error) {
      throw hasDiskFullError ? new DOMException(String(error), 'QuotaExceededError') : error;
    }
  });

/** If SQLite can't open its files, it deletes their folder with all messages. This function prevents that. */
function preventFolderDeletion(): void {
  const { removeEntry } = FileSystemDirectoryHandle.prototype;
  FileSystemDirectoryHandle.prototype.removeEntry = async function (name, options) {
    if (!options?.recursive) await removeEntry.call(this, name, options);
  };
}

/**
 * Makes SQLite wait for locked files. When a page is closed, its files stay locked for a moment. Without
 * waiting, SQLite would fail and keep the other files open, so that further attempts would fail, too.
 */
function waitForLockedFiles(): void {
  const files = FileSystemFileHandle.prototype as FileHandle;
  const { createSyncAccessHandle } = files;
  files.createSyncAccessHandle = async function () {
    for (let attempt = 1; ; attempt++) {
      try {
        return await createSyncAccessHandle.call(this);
      } catch (error) {
        if (attempt === MAX_ATTEMPTS || (error as Error).name !== 'NoModificationAllowedError') throw error;
        await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
      }
    }
  };
}

function detectFullDisk(handles: SyncAccessHandle): void {
  const { write } = handles;
  handles.write = function (...args) {
    const written = write.apply(this, args);
    hasDiskFullError ||= written === DISK_FULL_RESULT;
    return written;
  };
}

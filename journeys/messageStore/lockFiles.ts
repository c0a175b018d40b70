/**
 * A worker that locks all files and unlocks them one by one, like the worker of a page that was just closed.
 */
interface FileHandle extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<{ close(): void }>;
}

let unlockDelayMs = 500;

async function lockFiles(folder: FileSystemDirectoryHandle): Promise<void> {
  for await (const entry of folder.values()) {
    if (entry.kind === 'directory') await lockFiles(entry);
    else {
      const file = await (entry as FileHandle).createSyncAccessHandle();
      setTimeout(() => file.close(), unlockDelayMs);
      unlockDelayMs -= 50;
    }
  }
}

navigator.storage
  .getDirectory()
  .then(lockFiles)
  .then(() => postMessage('locked'));

/**
 * A worker that holds every file for a moment, like one whose page has gone just now: they come free one by
 * one.
 */
interface WorkersFile extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<{ close(): void }>;
}

let moment = 500;

async function hold(folder: FileSystemDirectoryHandle): Promise<void> {
  for await (const entry of folder.values()) {
    if (entry.kind === 'directory') await hold(entry);
    else {
      const file = await (entry as WorkersFile).createSyncAccessHandle();
      setTimeout(() => file.close(), moment);
      moment -= 50;
    }
  }
}

navigator.storage
  .getDirectory()
  .then(hold)
  .then(() => postMessage('holds'));

const RETRY_DELAY_MS = 50;
const RETRIES = 100;

/** Deletes all files in the origin private file system (OPFS), such as the message database. */
export async function removePrivateFiles(): Promise<void> {
  const root = await openRoot();
  if (!root) return;
  for await (const name of root.keys()) await remove(root, name);
}

/** Returns undefined if the browser has no origin private file system, as in private windows of Firefox. */
async function openRoot(): Promise<FileSystemDirectoryHandle | undefined> {
  const storage: Partial<StorageManager> | undefined = navigator.storage;
  try {
    return await storage?.getDirectory?.();
  } catch (error) {
    if ((error as DOMException).name === 'SecurityError') return undefined;
    throw error;
  }
}

/** Retries, because files stay locked for a moment after their worker has ended. */
async function remove(folder: FileSystemDirectoryHandle, name: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await folder.removeEntry(name, { recursive: true });
    } catch (error) {
      if (attempt === RETRIES) throw error;
      await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
    }
  }
}

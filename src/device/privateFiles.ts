const RETRY_DELAY_MS = 50;
const RETRIES = 100;

/** Deletes everything in the browser's private file system (OPFS), such as the message database. */
export async function removePrivateFiles(): Promise<void> {
  const root = await navigator.storage.getDirectory();
  for await (const name of root.keys()) await remove(root, name);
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

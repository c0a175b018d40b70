const RETRY_DELAY = 50;
const RETRIES = 100;

/** Removes the files that workers keep with the browser, such as the message database. */
export async function removePrivateFiles(): Promise<void> {
  const root = await navigator.storage.getDirectory();
  for await (const name of root.keys()) await remove(root, name);
}

/** The files of a worker that has just ended take a moment to come free. */
async function remove(folder: FileSystemDirectoryHandle, name: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await folder.removeEntry(name, { recursive: true });
    } catch (error) {
      if (attempt === RETRIES) throw error;
      await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY));
    }
  }
}

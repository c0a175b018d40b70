import type { Table } from './storage/Table';

/**
 * Names a file that the app keeps on the phone. Drafts and messages remember files by it: unlike a browser's own
 * addresses of files it still holds when the app opens again.
 */
export type LocalPath = `local:${string}`;

export const isLocalPath = (text: string): text is LocalPath => text.startsWith('local:');

export interface LocalFile {
  path: LocalPath;
  file: Blob;
}

/** The app's own files. Whoever adds one for a while removes it, too. */
export class LocalFiles {
  constructor(private readonly files: Table<Blob>) {}

  async add(file: Blob): Promise<LocalFile> {
    const path: LocalPath = `local:${crypto.randomUUID()}`;
    await this.files.write(new Map([[path, file]]));
    return { path, file };
  }

  find(path: LocalPath): Promise<Blob | undefined> {
    return this.files.read(path);
  }

  remove(...paths: LocalPath[]): Promise<void> {
    return this.files.remove(paths);
  }
}

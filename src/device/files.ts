import { serverNow } from './serverClock';
import type { Table } from './storage/Table';

/**
 * Names a file that the app keeps on the phone. Drafts and messages remember files by it: unlike a browser's own
 * addresses of files it still holds when the app opens again.
 */
export type LocalPath = `local:${string}`;

export const isLocalPath = (text: string): text is LocalPath => text.startsWith('local:');

/** Those that a text names. */
export const pathsIn = (text: string) => (text.match(/local:[\w-]+/g) ?? []) as LocalPath[];

export interface LocalFile {
  path: LocalPath;
  file: Blob;
}

const KEPT_MS = 90 * 24 * 60 * 60 * 1000;

/** The app's own files. Whoever adds one for a while removes it, too; what was forgotten goes after three months. */
export class LocalFiles {
  constructor(private readonly files: Table<Blob>) {}

  async add(file: Blob): Promise<LocalFile> {
    const path: LocalPath = `local:${serverNow()}-${crypto.randomUUID()}`;
    await this.files.write(new Map([[path, file]]));
    return { path, file };
  }

  find(path: LocalPath): Promise<Blob | undefined> {
    return this.files.read(path);
  }

  remove(...paths: LocalPath[]): Promise<void> {
    return this.files.remove(paths);
  }

  /** The account that they belong to leaves the phone. */
  async removeAllBut(needed: ReadonlySet<string>): Promise<void> {
    await this.files.remove((await this.files.keys()).filter((path) => !needed.has(path)));
  }

  async removeOld(needed: ReadonlySet<string>): Promise<void> {
    const isOld = (path: string) => serverNow() - Number.parseInt(path.slice('local:'.length), 10) > KEPT_MS;
    await this.files.remove((await this.files.keys()).filter((path) => isOld(path) && !needed.has(path)));
  }
}

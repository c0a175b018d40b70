import { serverNow } from './serverClock';
import type { Table } from './storage/Table';

/**
 * The id of a file that the app has stored on the phone. Drafts and messages refer to files by this id,
 * because the browser's object URLs become invalid when the app is closed.
 */
export type LocalPath = `local:${string}`;

export const isLocalPath = (text: string): text is LocalPath => text.startsWith('local:');

/** Finds all local paths in a string, such as stored JSON. */
export const pathsIn = (text: string) => (text.match(/local:[\w-]+/g) ?? []) as LocalPath[];

export interface LocalFile {
  path: LocalPath;
  file: Blob;
}

const createPath = (): LocalPath => `local:${serverNow()}-${crypto.randomUUID()}`;

const MAX_AGE_MS = 90 * 24 * 60 * 60 * 1000;

/**
 * Files that the app has stored on the phone. Callers delete their own files; `removeOld` deletes forgotten
 * ones.
 */
export class LocalFiles {
  constructor(private readonly files: Table<Blob>) {}

  async add(file: Blob): Promise<LocalFile> {
    const [path] = await this.addAll([file]);
    return { path: path!, file };
  }

  /** Returns the paths of the files. If the phone has no space for all of them, stores none and rejects. */
  async addAll(files: readonly Blob[]): Promise<LocalPath[]> {
    const added = new Map(files.map((file) => [createPath(), file]));
    await this.files.write(added);
    return [...added.keys()];
  }

  find(path: LocalPath): Promise<Blob | undefined> {
    return this.files.read(path);
  }

  remove(...paths: LocalPath[]): Promise<void> {
    return this.files.remove(paths);
  }

  async removeAllExcept(needed: ReadonlySet<string>): Promise<void> {
    await this.files.remove((await this.files.keys()).filter((path) => !needed.has(path)));
  }

  async removeOld(needed: ReadonlySet<string>): Promise<void> {
    const isOld = (path: string) =>
      serverNow() - Number.parseInt(path.slice('local:'.length), 10) > MAX_AGE_MS;
    await this.files.remove((await this.files.keys()).filter((path) => isOld(path) && !needed.has(path)));
  }
}

import type { LocalFile, LocalFiles, LocalPath } from './files';
import { mediaType } from './mediaFile';
import { inspectVideo } from './pictures/inspectVideo';
import { inspectImage } from './pictures/pictures';
import type { Table } from './storage/Table';

/** A picture or video in the gallery. Its `path` is its id. */
export interface GalleryEntry {
  path: LocalPath;
  kind: 'image' | 'video';
  /** In pixels, with the file's rotation applied. */
  width: number;
  height: number;
  /** In whole seconds. */
  duration: number;
  thumbnail: LocalPath;
  /** A copy of the picture in screen size, or the video itself. */
  preview: LocalPath;
  /** When the picture or video was last added to the gallery. */
  time: number;
  /**
   * The total size of the original, thumbnail and preview, in bytes. Older versions of the app didn't store
   * the size.
   */
  size?: number;
  /** Identifies the user's original file. Missing for photos taken in the app, which have no other copy. */
  source?: string;
}

export interface GalleryAsset extends GalleryEntry, LocalFile {}

interface Limits {
  copies: number;
  bytes: number;
}

/** Beyond these limits, the oldest copies of the user's files are deleted. */
const usualLimits: Limits = { copies: 500, bytes: 1024 ** 3 };
const noCopies: Limits = { copies: 0, bytes: 0 };
/** Files that were added more recently than this are never deleted, because they may still be uploading. */
const MIN_AGE_MS = 24 * 60 * 60 * 1000;

/**
 * The app's gallery of pictures and videos. A web page can't read the phone's own gallery, so this one
 * contains copies of the files that the user has picked, and those that the app has taken or saved.
 */
export class Gallery {
  private lastTime = 0;

  constructor(
    private readonly files: LocalFiles,
    private readonly entries: Table<GalleryEntry>,
  ) {}

  /**
   * Adds a file to the gallery, or moves it to the top if it is already there. Rejects if this phone can't
   * show the file.
   */
  async add(file: Blob): Promise<GalleryAsset> {
    // Files that are added at the same time get different times, to keep the order in which they were picked.
    const time = Math.max(Date.now(), this.lastTime + 1);
    this.lastTime = time;
    const source = sourceOf(file);
    const stored = (await this.findCopy(source)) ?? (await this.store(file));
    const entry = { ...stored, source, time };
    await this.entries.write(new Map([[entry.path, entry]]));
    return { ...entry, file };
  }

  /** Returns the pictures and videos in the gallery, newest first. */
  async list(): Promise<GalleryEntry[]> {
    return [...(await this.entries.readAll()).values()].sort((a, b) => b.time - a.time);
  }

  async find(path: LocalPath): Promise<GalleryAsset | undefined> {
    const [entry, file] = await Promise.all([this.entries.read(path), this.files.find(path)]);
    return entry && file && { ...entry, file };
  }

  /** Deletes local files, except those that belong to the gallery. */
  async removeIfOutside(paths: LocalPath[]): Promise<void> {
    const galleryFiles = await this.allFiles();
    await this.files.remove(...paths.filter((path) => !galleryFiles.has(path)));
  }

  /** Deletes all local files, except those that belong to the gallery and those in `needed`. */
  async removeAllOutside(needed: readonly LocalPath[]): Promise<void> {
    await this.files.removeAllExcept(new Set([...needed, ...(await this.allFiles())]));
  }

  /**
   * Deletes the oldest copies of the user's files if there are too many. Also deletes old files that are
   * neither in the gallery nor in `needed`.
   */
  async tidy(needed: readonly LocalPath[]): Promise<void> {
    await this.remove(await this.findRemovable(needed, usualLimits));
    await this.files.removeOld(new Set([...needed, ...(await this.allFiles())]));
  }

  /** Deletes the copies of the user's files. The originals stay where they are. */
  async clear(needed: readonly LocalPath[]): Promise<void> {
    await this.remove(await this.findRemovable(needed, noCopies));
  }

  /** The number of bytes that `clear` would free. */
  async size(needed: readonly LocalPath[]): Promise<number> {
    return (await this.findRemovable(needed, noCopies)).reduce((sum, { size = 0 }) => sum + size, 0);
  }

  /**
   * Returns the copies of the user's files that may be deleted, which are the oldest ones beyond the limits.
   * Never includes new files, files in `needed`, or photos that were taken in the app.
   */
  private async findRemovable(needed: readonly LocalPath[], limits: Limits): Promise<GalleryEntry[]> {
    const isNeeded = (entry: GalleryEntry) =>
      Date.now() - entry.time < MIN_AGE_MS || filesOf(entry).some((path) => needed.includes(path));
    const copies = (await this.list()).filter(({ source }) => source !== undefined);
    let bytes = 0;
    return copies.filter((entry, index) => {
      bytes += entry.size ?? 0;
      const exceedsLimits = index >= limits.copies || bytes > limits.bytes;
      return exceedsLimits && !isNeeded(entry);
    });
  }

  private async allFiles(): Promise<Set<LocalPath>> {
    return new Set((await this.list()).flatMap(filesOf));
  }

  private async findCopy(source: string | undefined): Promise<GalleryEntry | undefined> {
    return source === undefined ? undefined : (await this.list()).find((entry) => entry.source === source);
  }

  private async store(file: Blob) {
    // Detect the type from the content, because the declared type is often wrong.
    const type = (await mediaType(file)) ?? file.type;
    const typedFile = file.slice(0, file.size, type);
    const { thumbnail, preview, ...details } = type.startsWith('video/')
      ? { kind: 'video' as const, preview: undefined, ...(await inspectVideo(typedFile)) }
      : { kind: 'image' as const, duration: 0, ...(await inspectImage(typedFile)) };
    const files = preview ? [file, thumbnail, preview] : [file, thumbnail];
    const [path, thumbnailPath, previewPath = path] = await this.files.addAll(files);
    return {
      ...details,
      path: path!,
      size: files.reduce((sum, { size }) => sum + size, 0),
      thumbnail: thumbnailPath!,
      preview: previewPath!,
    };
  }

  private async remove(entries: GalleryEntry[]): Promise<void> {
    await this.entries.remove(entries.map(({ path }) => path));
    await this.files.remove(...entries.flatMap(filesOf));
  }
}

/** Identifies a file that the user has picked. Undefined for photos taken in the app, which have no name. */
const sourceOf = (file: Blob) =>
  file instanceof File ? `${file.name} ${file.size} ${file.lastModified}` : undefined;

const filesOf = ({ path, thumbnail, preview }: GalleryEntry) => [path, thumbnail, preview];

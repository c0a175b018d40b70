import type { LocalFile, LocalFiles, LocalPath } from './files';
import { mediaType } from './mediaFile';
import { inspectVideo } from './pictures/inspectVideo';
import { inspectImage } from './pictures/pictures';
import type { Table } from './storage/Table';

/** A picture or video of the phone's library, by the path of its file. */
export interface GalleryEntry {
  path: LocalPath;
  kind: 'image' | 'video';
  /** In pixels, upright. */
  width: number;
  height: number;
  /** In whole seconds. */
  duration: number;
  thumbnail: LocalPath;
  /** The picture no larger than a screen, or the video itself. */
  preview: LocalPath;
  /** When it came into the library. */
  time: number;
  /** Of its files, in bytes; older entries don't tell. */
  size?: number;
  /** What the file was when the user chose it. What the app's own camera took is nowhere else. */
  source?: string;
}

export interface GalleryAsset extends GalleryEntry, LocalFile {}

const MAX_FILES = 500;
/** In bytes. Of the copies, what is older gives way to what is newer. */
const MAX_SIZE = 1024 ** 3;
/** What was chosen since may be on its way to somebody. */
const DAY = 24 * 60 * 60 * 1000;

const inspect = {
  image: async (file: Blob) => ({ duration: 0, ...(await inspectImage(file)) }),
  video: async (file: Blob) => ({ preview: undefined, ...(await inspectVideo(file)) }),
};

/**
 * The phone's library of pictures and videos. A web page may not look into the real one: the user shows it single
 * files, and these, with what the app itself took and saved, make the library here.
 */
export class Gallery {
  private lastTime = 0;

  constructor(
    private readonly files: LocalFiles,
    private readonly entries: Table<GalleryEntry>,
  ) {}

  /**
   * Puts a file before all others; one that is here already moves there. Fails when it is neither a picture nor a
   * video that this phone can show.
   */
  async add(file: Blob): Promise<GalleryAsset> {
    // Several may be on their way in at once: they keep the order in which they were chosen.
    const time = Math.max(Date.now(), this.lastTime + 1);
    this.lastTime = time;
    const source = file instanceof File ? `${file.name} ${file.size} ${file.lastModified}` : undefined;
    const known = source ? (await this.list()).find((entry) => entry.source === source) : undefined;
    const entry = { ...(known ?? (await this.keep(file))), source, time };
    await this.entries.write(new Map([[entry.path, entry]]));
    return { ...entry, file };
  }

  /** The newest first. */
  async list(): Promise<GalleryEntry[]> {
    return [...(await this.entries.readAll()).values()].sort((a, b) => b.time - a.time);
  }

  /** The entry with its file, unless it has left the library. */
  async find(path: LocalPath): Promise<GalleryAsset | undefined> {
    const [entry, file] = await Promise.all([this.entries.read(path), this.files.find(path)]);
    return entry && file && { ...entry, file };
  }

  /** Removes files that were made from the library's, but none of its own. */
  async removeOthers(paths: LocalPath[]): Promise<void> {
    const own = new Set((await this.list()).flatMap(filesOf));
    await this.files.remove(...paths.filter((path) => !own.has(path)));
  }

  /** Frees the phone of old files that nothing names any more, and of what the library has too much. */
  async tidy(needed: readonly LocalPath[]): Promise<void> {
    await this.shrink(MAX_SIZE, needed);
    await this.files.removeOld(new Set([...needed, ...(await this.list()).flatMap(filesOf)]));
  }

  /** Its copies go; the user still has his pictures where he chose them. */
  async clear(needed: readonly LocalPath[]): Promise<void> {
    await this.shrink(0, needed);
  }

  /** Of what would go, in bytes. */
  async size(needed: readonly LocalPath[]): Promise<number> {
    return (await this.surplus(0, needed)).reduce((sum, { size = 0 }) => sum + size, 0);
  }

  private async shrink(most: number, needed: readonly LocalPath[]): Promise<void> {
    await this.remove(await this.surplus(most, needed));
  }

  private async surplus(most: number, needed: readonly LocalPath[]): Promise<GalleryEntry[]> {
    let size = 0;
    const copies = (await this.list()).filter(({ source }) => source);
    return copies.filter((entry, index) => {
      size += entry.size ?? 0;
      const isNeeded = Date.now() - entry.time < DAY || filesOf(entry).some((path) => needed.includes(path));
      return (size > most || index >= MAX_FILES) && !isNeeded;
    });
  }

  /** Leaves the library, which is the phone's, and of the app's other files only those that are still needed. */
  async removeOtherFiles(needed: readonly LocalPath[]): Promise<void> {
    await this.files.removeAllBut(new Set([...needed, ...(await this.list()).flatMap(filesOf)]));
  }

  private async keep(file: Blob) {
    // Files are often called something else than they are.
    const type = (await mediaType(file)) ?? file.type;
    const kind = type.startsWith('video/') ? ('video' as const) : ('image' as const);
    const { thumbnail, preview, ...about } = await inspect[kind](file.slice(0, file.size, type));
    const { path } = await this.files.add(file);
    return {
      ...about,
      kind,
      path,
      size: file.size + thumbnail.size + (preview?.size ?? 0),
      thumbnail: (await this.files.add(thumbnail)).path,
      preview: preview ? (await this.files.add(preview)).path : path,
    };
  }

  private async remove(entries: GalleryEntry[]): Promise<void> {
    await this.entries.remove(entries.map(({ path }) => path));
    await this.files.remove(...entries.flatMap(filesOf));
  }
}

const filesOf = ({ path, thumbnail, preview }: GalleryEntry) => [path, thumbnail, preview];

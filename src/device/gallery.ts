import type { LocalFile, LocalFiles, LocalPath } from './files';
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
  /** When it came into the library. */
  time: number;
}

export interface GalleryAsset extends GalleryEntry, LocalFile {}

const MOST = 500;

/**
 * The phone's library of pictures and videos. A web page may not look into the real one: the user shows it single
 * files, and these, with what the app itself took and saved, make the library here.
 */
export class Gallery {
  constructor(
    private readonly files: LocalFiles,
    private readonly entries: Table<GalleryEntry>,
  ) {}

  /** Fails when the file is neither a picture nor a video that this phone can show. */
  async add(file: Blob): Promise<GalleryAsset> {
    const kind = file.type.startsWith('video/') ? 'video' : 'image';
    const { width, height, thumbnail, duration } =
      kind === 'video' ? await inspectVideo(file) : { ...(await inspectImage(file)), duration: 0 };
    const [{ path }, small] = await Promise.all([this.files.add(file), this.files.add(thumbnail)]);
    const entry = { path, kind, width, height, duration, thumbnail: small.path, time: Date.now() } as const;
    await this.entries.write(new Map([[path, entry]]));
    await this.remove((await this.list()).slice(MOST));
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

  private async remove(entries: GalleryEntry[]): Promise<void> {
    await this.entries.remove(entries.map(({ path }) => path));
    await this.files.remove(...entries.flatMap(({ path, thumbnail }) => [path, thumbnail]));
  }
}

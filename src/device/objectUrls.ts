import { createMediaUrl } from './mediaFile';

interface ShownMedia {
  /** Available immediately if another view already shows the file. */
  readonly url: string | undefined;
  readonly loaded: Promise<string>;
  /** Must be called when the view no longer shows the file. */
  release(): void;
}

/** A file with the views that show it. */
interface SharedFile {
  readonly key: string;
  readonly loaded: Promise<string>;
  /** Undefined while the file is loading. */
  url?: string;
  /** Keeps the picture in memory, so that the browser doesn't have to read the file again for each view. */
  picture?: HTMLImageElement;
  viewCount: number;
  /** Runs while no view shows the file. */
  dropTimer?: ReturnType<typeof setTimeout>;
}

/** Unused files stay available for this long, in case the user scrolls back or reopens a page. */
const MAX_UNUSED_MS = 30_000;
/** Pictures stay longer, so that hidden tabs and pages reappear without placeholders. */
const MAX_UNUSED_PICTURE_MS = 10 * 60_000;
const MAX_UNUSED_PICTURES = 200;

/**
 * Shares one object URL between all views of a file, and revokes it some time after the last view is gone.
 */
export class ObjectUrls {
  private readonly files = new Map<string, SharedFile>();
  /** Least recently used first. */
  private readonly unusedPictures = new Set<SharedFile>();

  /** Returns the object URL of a file that a view shows or has recently shown. */
  urlOf(key: string): string | undefined {
    return this.files.get(key)?.url;
  }

  /** Whether the file was requested, but no view needs it anymore. */
  isAbandoned(key: string): boolean {
    return this.files.get(key)?.viewCount === 0;
  }

  show(key: string, load: () => Promise<Blob>): ShownMedia {
    const file = this.files.get(key) ?? this.add(key, load);
    file.viewCount++;
    clearTimeout(file.dropTimer);
    this.unusedPictures.delete(file);
    let isReleased = false;
    return {
      get url() {
        return file.url;
      },
      loaded: file.loaded,
      release: () => {
        if (isReleased) return;
        isReleased = true;
        file.viewCount--;
        this.dropLaterIfUnused(file);
      },
    };
  }

  private add(key: string, load: () => Promise<Blob>): SharedFile {
    const createUrl = async () => {
      const { url, type } = await createMediaUrl(await load());
      file.url = url;
      if (type.startsWith('image/')) {
        file.picture = new Image();
        file.picture.src = url;
      }
      // All views may have been closed while the file was loading.
      this.dropLaterIfUnused(file);
      return url;
    };
    const file: SharedFile = { key, loaded: createUrl(), viewCount: 0 };
    this.files.set(key, file);
    // After an error, forget the file, so that the next view tries again. Views that wait for `loaded` handle
    // the error themselves.
    file.loaded.catch(() => this.drop(file));
    return file;
  }

  private dropLaterIfUnused(file: SharedFile): void {
    const isLoading = file.url === undefined;
    if (isLoading || file.viewCount > 0) return;
    const delay = file.picture ? MAX_UNUSED_PICTURE_MS : MAX_UNUSED_MS;
    file.dropTimer = setTimeout(() => this.drop(file), delay);
    if (!file.picture) return;
    this.unusedPictures.add(file);
    const [oldest] = this.unusedPictures;
    if (oldest && this.unusedPictures.size > MAX_UNUSED_PICTURES) this.drop(oldest);
  }

  private drop(file: SharedFile): void {
    clearTimeout(file.dropTimer);
    this.unusedPictures.delete(file);
    this.files.delete(file.key);
    if (file.url) URL.revokeObjectURL(file.url);
  }
}

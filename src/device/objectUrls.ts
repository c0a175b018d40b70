import { createMediaUrl } from './mediaFile';

interface ShownMedia {
  /** Available immediately if another view already shows the file. */
  readonly url: string | undefined;
  readonly loaded: Promise<string>;
  /** Must be called when the view no longer shows the file. */
  release(): void;
}

interface Entry {
  url?: string;
  loaded: Promise<string>;
  /** Keeps the picture in memory, so that the browser doesn't have to read the file again for each view. */
  picture?: HTMLImageElement;
  viewCount: number;
  unusedTimer?: ReturnType<typeof setTimeout>;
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
  private readonly entries = new Map<string, Entry>();
  /** Unused pictures and their keys, least recently used first. */
  private readonly unusedPictures = new Map<Entry, string>();

  /** Returns the object URL of a file that a view shows or has recently shown. */
  urlOf(key: string): string | undefined {
    return this.entries.get(key)?.url;
  }

  /** Whether the file was requested, but no view needs it anymore. */
  isAbandoned(key: string): boolean {
    return this.entries.get(key)?.viewCount === 0;
  }

  show(key: string, load: () => Promise<Blob>): ShownMedia {
    const entry = this.entries.get(key) ?? this.add(key, load);
    entry.viewCount++;
    clearTimeout(entry.unusedTimer);
    this.unusedPictures.delete(entry);
    let isReleased = false;
    return {
      get url() {
        return entry.url;
      },
      loaded: entry.loaded,
      release: () => {
        if (isReleased) return;
        isReleased = true;
        entry.viewCount--;
        // While the file is loading, nothing can be dropped. `add` checks again afterwards.
        if (entry.url) this.dropLaterIfUnused(key, entry);
      },
    };
  }

  private dropLaterIfUnused(key: string, entry: Entry): void {
    if (entry.viewCount > 0) return;
    const duration = entry.picture ? MAX_UNUSED_PICTURE_MS : MAX_UNUSED_MS;
    entry.unusedTimer = setTimeout(() => this.drop(key, entry), duration);
    if (!entry.picture) return;
    this.unusedPictures.set(entry, key);
    const [oldest] = this.unusedPictures;
    if (oldest && this.unusedPictures.size > MAX_UNUSED_PICTURES) this.drop(oldest[1], oldest[0]);
  }

  private add(key: string, load: () => Promise<Blob>): Entry {
    const loaded = load()
      .then(createMediaUrl)
      .then(({ url, type }) => {
        entry.url = url;
        if (type.startsWith('image/')) {
          entry.picture = new Image();
          entry.picture.src = url;
        }
        this.dropLaterIfUnused(key, entry);
        return url;
      });
    const entry: Entry = { loaded, viewCount: 0 };
    this.entries.set(key, entry);
    // After an error, forget the file, so that the next view tries again. Views that wait for `loaded` handle
    // the error themselves.
    loaded.catch(() => this.drop(key, entry));
    return entry;
  }

  private drop(key: string, entry: Entry): void {
    clearTimeout(entry.unusedTimer);
    this.unusedPictures.delete(entry);
    if (this.entries.get(key) === entry) this.entries.delete(key);
    if (entry.url) URL.revokeObjectURL(entry.url);
  }
}

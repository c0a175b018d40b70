import { mediaAddress } from './mediaFile';

/** A media file as an address that views can show. */
interface ShownMedia {
  /** There at once when another view shows the same file. */
  readonly address: string | undefined;
  readonly loaded: Promise<string>;
  /** The view no longer shows it. */
  release(): void;
}

interface Entry {
  address?: string;
  loaded: Promise<string>;
  /** Held so that the browser has the file at hand: it would read it anew for each view. */
  picture?: HTMLImageElement;
  users: number;
  unused?: ReturnType<typeof setTimeout>;
}

/** A list that scrolls back, or a page that opens again, finds what it showed ready for so long. */
const KEPT_UNUSED_MS = 30_000;
/** Tabs and covered pages, which show nothing meanwhile, come back with their pictures, not with grey boxes. */
const PICTURE_KEPT_UNUSED_MS = 10 * 60_000;
const MAX_UNUSED_PICTURES = 200;

/** One object URL for each file however many views show it: they are counted, and the last one frees it. */
export class ObjectUrls {
  private readonly entries = new Map<string, Entry>();
  /** The longest unused first. */
  private readonly unusedPictures = new Map<Entry, string>();

  /** Of a file that another view shows, or has just shown. */
  addressOf(key: string): string | undefined {
    return this.entries.get(key)?.address;
  }

  /** It is on its way to views of which none is left. */
  isAbandoned(key: string): boolean {
    return this.entries.get(key)?.users === 0;
  }

  show(key: string, load: () => Promise<Blob>): ShownMedia {
    const entry = this.entries.get(key) ?? this.add(key, load);
    entry.users++;
    clearTimeout(entry.unused);
    this.unusedPictures.delete(entry);
    let isReleased = false;
    return {
      get address() {
        return entry.address;
      },
      loaded: entry.loaded,
      release: () => {
        if (isReleased) return;
        isReleased = true;
        entry.users--;
        if (entry.address) this.keepUnused(key, entry);
      },
    };
  }

  private keepUnused(key: string, entry: Entry): void {
    if (entry.users > 0) return;
    const duration = entry.picture ? PICTURE_KEPT_UNUSED_MS : KEPT_UNUSED_MS;
    entry.unused = setTimeout(() => this.drop(key, entry), duration);
    if (!entry.picture) return;
    this.unusedPictures.set(entry, key);
    const [oldest] = this.unusedPictures;
    if (oldest && this.unusedPictures.size > MAX_UNUSED_PICTURES) this.drop(oldest[1], oldest[0]);
  }

  private add(key: string, load: () => Promise<Blob>): Entry {
    const loaded = load()
      .then(mediaAddress)
      .then(({ address, type }) => {
        entry.address = address;
        if (type.startsWith('image/')) {
          entry.picture = new Image();
          entry.picture.src = address;
        }
        this.keepUnused(key, entry);
        return address;
      });
    const entry: Entry = { loaded, users: 0 };
    this.entries.set(key, entry);
    // The next view tries again; those that wait hear of the failure themselves.
    loaded.catch(() => this.drop(key, entry));
    return entry;
  }

  private drop(key: string, entry: Entry): void {
    clearTimeout(entry.unused);
    this.unusedPictures.delete(entry);
    if (this.entries.get(key) === entry) this.entries.delete(key);
    if (entry.address) URL.revokeObjectURL(entry.address);
  }
}

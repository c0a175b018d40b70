import { makeAutoObservable, runInAction, when } from 'mobx';
import { type TextKey, t } from '@/app/texts/texts';
import { chooseFiles } from '@/device/chooseFiles';
import type { Gallery, GalleryAsset, GalleryEntry } from '@/device/gallery';
import { canCompressVideos } from '@/device/videos/videos';
import { showToast } from '@/ui_kit/feedback/overlay';
import { isBlocked, isChosen, type Selection, toggled } from './selection';

export interface AlbumOptions {
  /** How many photos may be chosen. */
  max: number;
  /** One video may be chosen in their place. */
  videos?: boolean;
  /** Chosen from the start. */
  selected?: Selection;
  /** Files from elsewhere that come into the album first, already chosen. */
  files?: readonly File[];
}

const PAGE = 20;

/** The phone's library, from which the user chooses. */
export class AlbumController {
  /** Absent until it has been read. */
  private entries?: GalleryEntry[];
  private shownCount = PAGE;
  selection: Selection;
  /** Files are on their way into the album. */
  adding = false;
  /** The entry that is looked at closely. */
  previewed?: GalleryEntry;

  constructor(
    private readonly gallery: Gallery,
    /** Whoever has left hears no more of photos that come later. */
    private readonly signal: AbortSignal,
    readonly options: AlbumOptions,
    private readonly finish: (chosen: GalleryAsset[]) => void,
  ) {
    this.selection = options.selected ?? [];
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get picksOne(): boolean {
    return this.options.max === 1;
  }

  get all(): readonly GalleryEntry[] {
    return this.entries ?? [];
  }

  get shown(): readonly GalleryEntry[] {
    return this.all.slice(0, this.shownCount);
  }

  get hasMore(): boolean {
    return this.all.length > this.shownCount;
  }

  async ready(): Promise<void> {
    await this.load();
    const { files } = this.options;
    if (files) await this.add(files);
    // Nobody wants to look at an empty album first.
    else if (this.shown.length === 0) await this.browse();
  }

  showMore(): void {
    this.shownCount += PAGE;
  }

  isBlocked(entry: GalleryEntry): boolean {
    return isBlocked(this.selection, entry, this.options.max);
  }

  async choose(entry: GalleryEntry): Promise<void> {
    if (entry.kind === 'video' && !canCompressVideos()) return this.tell('videosUnsupported');
    if (this.isBlocked(entry)) {
      const isFull = entry.kind === 'image' && this.selection[0]?.kind === 'image';
      return this.tell(isFull ? 'selectionLimit' : 'oneVideoOnly');
    }
    // The second half of a double tap doesn't put back the one that is wanted.
    this.selection = this.picksOne ? [entry] : toggled(this.selection, entry, this.options.max);
    if (this.picksOne) await this.confirm();
  }

  preview(entry: GalleryEntry | undefined): void {
    this.previewed = entry;
  }

  /** Brings files of the phone into the album, already chosen. */
  async browse(): Promise<void> {
    const { videos, max } = this.options;
    await this.add(await chooseFiles(videos ? 'image/*,video/*' : 'image/*', max > 1));
  }

  private async add(files: readonly File[]): Promise<void> {
    this.setAdding(true);
    // All at once: large photographs take a moment each.
    const coming = files.map((file) => ({ file, asset: this.gallery.add(file) }));
    for (const { asset } of coming) asset.catch(() => {});
    for (const { file, asset } of coming) await this.take(file, asset);
    this.setAdding(false);
  }

  async confirm(): Promise<void> {
    // Files that are still on their way have been chosen, too, as far as there is room.
    if (!this.picksOne) await when(() => !this.adding || this.selection.length >= this.options.max);
    const assets = await Promise.all(this.selection.map(({ path }) => this.gallery.find(path)));
    this.finish(assets.filter((asset) => asset !== undefined));
  }

  private tell(text: TextKey): void {
    if (!this.signal.aborted) showToast(t(text));
  }

  private setAdding(adding: boolean): void {
    this.adding = adding;
  }

  private async load(): Promise<void> {
    const all = await this.gallery.list();
    runInAction(() => {
      this.entries = all.filter((entry) => this.shows(entry));
    });
  }

  private shows({ kind }: GalleryEntry): boolean {
    return kind === 'image' || !!this.options.videos;
  }

  private async take(file: File, coming: Promise<GalleryAsset>): Promise<void> {
    try {
      const asset = await coming;
      await this.load();
      // A video may be called photo.jpg.
      if (!this.shows(asset)) this.tell('imageLoadFailed');
      else if (!isChosen(this.selection, asset)) await this.choose(asset);
    } catch (error) {
      this.tell(whyRefused(file, error));
    }
  }
}

function whyRefused(file: File, error: unknown): TextKey {
  if ((error as Error).name === 'QuotaExceededError') return 'phoneFull';
  return file.type.startsWith('video/') ? 'videoUnreadable' : 'imageLoadFailed';
}

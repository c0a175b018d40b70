import { makeAutoObservable, runInAction, when } from 'mobx';
import { type TextKey, t } from '@/app/texts/texts';
import { chooseFiles } from '@/device/chooseFiles';
import type { Gallery, GalleryAsset, GalleryEntry } from '@/device/gallery';
import { canCompressVideos } from '@/device/videos/videos';
import { showToast } from '@/ui_kit/feedback/overlay';
import { isBlocked, isChosen, type Selection, toggle } from './selection';

export interface AlbumOptions {
  /** The maximum number of pictures. */
  max: number;
  /** The user may choose one video instead of pictures. */
  allowVideo?: boolean;
  /** The entries that are already chosen when the album opens. */
  selected?: Selection;
  /** Files to add to the gallery and select when the album opens. */
  files?: readonly File[];
}

const PAGE_SIZE = 20;

/**
 * Lets the user choose pictures or a video from the app's gallery. The user can also add files from the phone
 * to the gallery.
 */
export class AlbumController {
  /** All entries of the gallery that the user may choose, newest first. The grid shows only the first ones. */
  entries: readonly GalleryEntry[] = [];
  private shownCount = PAGE_SIZE;
  selection: Selection;
  isAdding = false;
  /** The entry that is shown in full size. */
  previewed?: GalleryEntry;

  constructor(
    private readonly gallery: Pick<Gallery, 'add' | 'find' | 'list'>,
    private readonly signal: AbortSignal,
    readonly options: AlbumOptions,
    private readonly finish: (chosen: GalleryAsset[]) => void,
  ) {
    this.selection = options.selected ?? [];
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isSingleChoice(): boolean {
    return this.options.max === 1;
  }

  get shown(): readonly GalleryEntry[] {
    return this.entries.slice(0, this.shownCount);
  }

  get hasMore(): boolean {
    return this.entries.length > this.shownCount;
  }

  async ready(): Promise<void> {
    await this.load();
    const { files } = this.options;
    if (files) await this.add(files);
    else if (this.entries.length === 0) await this.browse();
  }

  showMore(): void {
    this.shownCount += PAGE_SIZE;
  }

  isBlocked(entry: GalleryEntry): boolean {
    return isBlocked(this.selection, entry, this.options.max);
  }

  async choose(entry: GalleryEntry): Promise<void> {
    if (entry.kind === 'video' && !canCompressVideos()) return this.showMessage('videosUnsupported');
    if (this.isBlocked(entry)) {
      const isFull = entry.kind === 'image' && this.selection[0]?.kind === 'image';
      return this.showMessage(isFull ? 'selectionLimit' : 'oneVideoOnly');
    }
    if (this.isSingleChoice) {
      // Don't toggle the entry: a double tap would remove it again.
      this.selection = [entry];
      await this.confirm();
    } else this.selection = toggle(this.selection, entry, this.options.max);
  }

  preview(entry: GalleryEntry | undefined): void {
    this.previewed = entry;
  }

  /** Opens the phone's file dialog. The picked files are added to the gallery and selected. */
  async browse(): Promise<void> {
    const { allowVideo, max } = this.options;
    await this.add(await chooseFiles(allowVideo ? 'image/*,video/*' : 'image/*', max > 1));
  }

  async confirm(): Promise<void> {
    // Wait for picked files that are still being added, unless the selection is already full.
    if (!this.isSingleChoice) await when(() => !this.isAdding || this.selection.length >= this.options.max);
    const assets = await Promise.all(this.selection.map(({ path }) => this.gallery.find(path)));
    this.finish(assets.filter((asset) => asset !== undefined));
  }

  private async add(files: readonly File[]): Promise<void> {
    this.setAdding(true);
    // Process all files at the same time, because large photos take a while. Add them to the selection in
    // their original order.
    const additions = files.map((file) => ({ file, adding: this.gallery.add(file) }));
    // `chooseAdded` handles errors later. Don't report them as unhandled rejections in the meantime.
    for (const { adding } of additions) adding.catch(() => {});
    for (const { file, adding } of additions) await this.chooseAdded(file, adding);
    this.setAdding(false);
  }

  private async chooseAdded(file: File, adding: Promise<GalleryAsset>): Promise<void> {
    try {
      const asset = await adding;
      await this.load();
      // The file dialog filters files by name, but a file called photo.jpg can be a video.
      if (!this.isSelectable(asset)) this.showMessage('imageLoadFailed');
      else if (!isChosen(this.selection, asset)) await this.choose(asset);
    } catch (error) {
      this.showMessage(errorTextFor(file, error));
    }
  }

  private showMessage(text: TextKey): void {
    const hasLeft = this.signal.aborted;
    if (!hasLeft) showToast(t(text));
  }

  private setAdding(isAdding: boolean): void {
    this.isAdding = isAdding;
  }

  private async load(): Promise<void> {
    const all = await this.gallery.list();
    runInAction(() => {
      this.entries = all.filter((entry) => this.isSelectable(entry));
    });
  }

  private isSelectable({ kind }: GalleryEntry): boolean {
    return kind === 'image' || !!this.options.allowVideo;
  }
}

function errorTextFor(file: File, error: unknown): TextKey {
  if ((error as Error).name === 'QuotaExceededError') return 'phoneFull';
  return file.type.startsWith('video/') ? 'videoUnreadable' : 'imageLoadFailed';
}

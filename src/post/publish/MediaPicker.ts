import { makeAutoObservable, runInAction } from 'mobx';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { GalleryAsset, GalleryEntry } from '@/device/gallery';
import { canCompressVideos } from '@/device/videos/videos';
import { isBlocked, isChosen, toggle } from '@/media/album/selection';
import { captureWithCamera } from '@/media/captureWithCamera';
import { cropImageForUpload } from '@/media/cropImageForUpload';
import { pickImages } from '@/media/pickImages';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { MAX_PHOTOS, type PostDraft } from './PostDraft';

/** Together with the camera button, this many photos fill five rows of four. */
const MAX_ALBUM_STRIP_ENTRIES = 19;

/** Adds photos or a video to a post, from the strip of recent ones, the album or the camera. */
export class MediaPicker {
  /** The newest photos and videos on the phone, for the strip at the bottom of the page. */
  albumStripEntries: readonly GalleryEntry[] = [];
  isAlbumStripOpen = false;
  /** Resolves once all photos and videos that the user has tapped in the strip are loaded. */
  private pendingSelection: Promise<unknown> = Promise.resolve();
  private isEditorOpen = false;

  constructor(
    private readonly services: Services,
    private readonly draft: PostDraft,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async loadAlbumStrip(): Promise<void> {
    await this.refreshAlbumStrip();
    const { input, media } = this.draft;
    runInAction(() => {
      this.isAlbumStripOpen = this.albumStripEntries.length > 0 && media.length === 0 && !input.isFocused;
    });
  }

  closeAlbumStrip(): void {
    this.isAlbumStripOpen = false;
  }

  isChosen(entry: GalleryEntry): boolean {
    return isChosen(this.draft.media, entry);
  }

  isAlbumCellDisabled(entry: GalleryEntry): boolean {
    return isBlocked(this.draft.media, entry, MAX_PHOTOS);
  }

  async toggleAlbumAsset(entry: GalleryEntry): Promise<void> {
    if (this.isAlbumCellDisabled(entry)) return;
    if (entry.kind === 'video' && !canCompressVideos()) return showToast(t('videosUnsupported'));
    const found = this.services.device.gallery.find(entry.path);
    this.pendingSelection = Promise.allSettled([this.pendingSelection, found]);
    const asset = await found;
    if (!asset) return showToast(t('imageLoadFailed'));
    await this.take(toggle(this.draft.media, asset, MAX_PHOTOS));
  }

  /**
   * Waits until the draft contains the photos that the user has tapped in the strip of recent photos, which
   * take a moment to load. Resolves to false if the user has tapped a video, because the video editor is open
   * then.
   */
  async finishSelection(): Promise<boolean> {
    await this.pendingSelection;
    return !this.isEditorOpen;
  }

  /** Opens the album. If the user has pasted or dropped `files`, they are added to it first. */
  async pickFromAlbum(files?: readonly File[]): Promise<void> {
    const { draft, services } = this;
    this.closeAlbumStrip();
    if (!(await this.finishSelection())) return;
    if (draft.isVideo) return showToast(t('oneVideoOnly'));
    const picked = await pickImages(services, {
      max: MAX_PHOTOS,
      allowVideo: true,
      selected: draft.media,
      files,
    });
    if (picked.length > 0) await this.take(picked);
  }

  /** Opens the camera. Recording a video is only possible while the post has no photos. */
  async capture(): Promise<void> {
    const { draft, services } = this;
    if (!(await this.finishSelection())) return;
    if (draft.isVideo) return showToast(t('oneVideoOnly'));
    if (draft.media.length >= MAX_PHOTOS) return showToast(t('selectionLimit'));
    const taken = await captureWithCamera(services, { allowVideo: draft.media.length === 0 });
    if (taken) await this.take([...draft.media, taken]);
    await this.refreshAlbumStrip();
  }

  /** Opens the video editor again to change the cover or the trimmed part. */
  editCover(): Promise<void> {
    return this.editVideo(this.draft.media[0]!);
  }

  /** Replaces a photo in the post with a cropped copy. The original stays in the gallery. */
  async crop(photo: GalleryAsset): Promise<void> {
    const result = await cropImageForUpload({ picture: photo });
    if (!result) return;
    const { device, reportError } = this.services;
    // Blocks the page until the copy is saved. Otherwise the user could publish the uncropped photo.
    const cropped = await new BlockingAction(reportError).run(() => device.gallery.add(result.file));
    if (cropped) this.draft.setMedia(this.draft.media.map((asset) => (asset === photo ? cropped : asset)));
    await device.files.remove(result.path);
  }

  remove(removed: GalleryAsset): void {
    this.draft.setMedia(this.draft.media.filter((asset) => asset !== removed));
  }

  /** Replaces the media of the post. A video is opened in the video editor first. */
  private async take(media: readonly GalleryAsset[]): Promise<void> {
    const [first] = media;
    if (first?.kind === 'video') await this.editVideo(first);
    else this.draft.setMedia(media);
  }

  /** Lets the user trim a video and choose a cover. Then the video replaces the media of the post. */
  private async editVideo(asset: GalleryAsset): Promise<void> {
    if (this.isEditorOpen) return;
    this.isEditorOpen = true;
    const { media, video } = this.draft;
    const isEditedAgain = media[0] === asset;
    const clip = isEditedAgain ? video?.part : undefined;
    const edited = await openNamedRoute('/other_common_video_edit', { asset, clip }).finally(() => {
      this.isEditorOpen = false;
    });
    if (edited) this.draft.setVideo(asset, edited.video, edited.clip);
  }

  private async refreshAlbumStrip(): Promise<void> {
    const entries = await this.services.device.gallery.list();
    runInAction(() => {
      this.albumStripEntries = entries.slice(0, MAX_ALBUM_STRIP_ENTRIES);
    });
  }
}

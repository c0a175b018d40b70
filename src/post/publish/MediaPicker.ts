import { makeAutoObservable, runInAction } from 'mobx';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { GalleryAsset, GalleryEntry } from '@/device/gallery';
import { isBlocked, toggled } from '@/media/album/selection';
import { captureWithCamera } from '@/media/captureWithCamera';
import { cropImageForUpload } from '@/media/cropImageForUpload';
import { pickImages } from '@/media/pickImages';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { MAX_PHOTOS, type PostDraft } from './PostDraft';

/** With the camera's cell they fill five rows. */
const RECENT = 19;

/** How photos and a video come into a post: from the strip of the newest ones, the album or the camera. */
export class MediaPicker {
  /** The newest of the phone's library; the strip shows them at the foot of the page. */
  recentAssets: readonly GalleryEntry[] = [];
  albumStripOpen = false;
  /** Done once all that was tapped in the strip is in the post. */
  reading: Promise<unknown> = Promise.resolve();
  editorOpen = false;

  constructor(
    private readonly services: Services,
    private readonly draft: PostDraft,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async loadAlbumStrip(): Promise<void> {
    await this.refreshStrip();
    const { input, media } = this.draft;
    runInAction(() => {
      this.albumStripOpen = this.recentAssets.length > 0 && media.length === 0 && !input.focused;
    });
  }

  closeAlbumStrip(): void {
    this.albumStripOpen = false;
  }

  isChosen({ path }: GalleryEntry): boolean {
    return this.draft.media.some((asset) => asset.path === path);
  }

  isAlbumCellDisabled(entry: GalleryEntry): boolean {
    return isBlocked(this.draft.media, entry, MAX_PHOTOS);
  }

  /** A tap on a cell of the strip. */
  async toggleAlbumAsset(entry: GalleryEntry): Promise<void> {
    if (this.isAlbumCellDisabled(entry)) return;
    const found = this.services.device.gallery.find(entry.path);
    this.reading = Promise.allSettled([this.reading, found]);
    const asset = await found;
    if (!asset) return showToast(t('imageLoadFailed'));
    const media = toggled(this.draft.media, asset, MAX_PHOTOS) as GalleryAsset[];
    await this.take(media);
  }

  /** Files that are pasted or dropped there come by the album, too. */
  async pickFromAlbum(files?: readonly File[]): Promise<void> {
    const { draft, services } = this;
    this.closeAlbumStrip();
    if (draft.isVideo) return showToast(t('oneVideoOnly'));
    const picked = await pickImages(services, {
      max: MAX_PHOTOS,
      videos: true,
      selected: draft.media,
      files,
    });
    if (picked.length > 0) await this.take(picked);
  }

  /** A video can only be the first and only one. */
  async capture(): Promise<void> {
    const { draft, services } = this;
    if (draft.isVideo) return showToast(t('oneVideoOnly'));
    if (draft.media.length >= MAX_PHOTOS) return showToast(t('selectionLimit'));
    const taken = await captureWithCamera(services, { allowVideo: draft.media.length === 0 });
    if (taken) await this.take([...draft.media, taken]);
    await this.refreshStrip();
  }

  /** Another cover, or another part of the video; who leaves the editor keeps what he had. */
  editCover(): Promise<void> {
    return this.edit(this.draft.media[0]!);
  }

  /** The phone's library then has both: the photo as it was, and what was cut out of it. */
  async crop(photo: GalleryAsset): Promise<void> {
    const cut = await cropImageForUpload({ picture: photo });
    if (!cut) return;
    const { device, reportError } = this.services;
    // Whoever publishes at once means what is left of it.
    const cropped = await new BlockingAction(reportError).run(() => device.gallery.add(cut.file));
    if (cropped) this.draft.setMedia(this.draft.media.map((one) => (one === photo ? cropped : one)));
    await device.files.remove(cut.path);
  }

  remove(asset: GalleryAsset): void {
    this.draft.setMedia(this.draft.media.filter((one) => one !== asset));
  }

  private async take(media: readonly GalleryAsset[]): Promise<void> {
    const [first] = media;
    if (first?.kind === 'video') await this.edit(first);
    else this.draft.setMedia(media);
  }

  /** A video joins the post once it has been cut and has a cover. */
  private async edit(asset: GalleryAsset): Promise<void> {
    if (this.editorOpen) return;
    this.editorOpen = true;
    const { media, video } = this.draft;
    const part = media[0] === asset ? video?.part : undefined;
    const edited = await openNamedRoute('/other_common_video_edit', { asset, part }).finally(() => {
      this.editorOpen = false;
    });
    if (edited) this.draft.setVideo(asset, edited.video, edited.part);
  }

  private async refreshStrip(): Promise<void> {
    const entries = await this.services.device.gallery.list();
    runInAction(() => {
      this.recentAssets = entries.slice(0, RECENT);
    });
  }
}

import { makeAutoObservable } from 'mobx';
import type { PostVideo } from '@/api/schema/gen/feed/v1/feed_pb';
import { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { GalleryAsset } from '@/device/gallery';
import type { PickedLocation } from '@/map/places/LocationPickerController';
import type { VideoPart } from '@/media/video/Clip';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { isBlank } from '@/ui_kit/text/isBlank';
import { type PostFile, postFilesOf } from './MediaCompressor';
import { chosenPlace, type StoredPostDraft, type StoredVideo } from './PostDrafts';

const MAX_POST_LENGTH = 500;
export const MAX_PHOTOS = 9;

/** The form state of a new post. */
export class PostDraft {
  id = Date.now();
  readonly input = new RichInputState(MAX_POST_LENGTH, ['mention', 'topic']);
  /** Up to nine photos in order, or one video. */
  media: readonly GalleryAsset[] = [];
  /** Set once the user has trimmed the video and chosen a cover. */
  video?: StoredVideo = undefined;
  place?: StoredPostDraft['place'] = undefined;
  visible = PostVisible.PUBLIC;
  replyPerm = PostReplyPerm.UNLIMITED;
  freeDownload = true;
  hiddenInMap = false;
  private arrived?: StoredPostDraft['arrived'] = undefined;
  private sent?: StoredPostDraft = undefined;

  constructor(public checkInPlaceId?: number) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isVideo(): boolean {
    return this.media[0]?.kind === 'video';
  }

  get isEmpty(): boolean {
    return this.input.text === '' && this.media.length === 0;
  }

  get files(): PostFile[] {
    return postFilesOf(this.snapshot);
  }

  get canSubmit(): boolean {
    return !isBlank(this.input.text) || this.media.length > 0;
  }

  setMedia(media: readonly GalleryAsset[]): void {
    this.media = media;
    if (!this.isVideo) this.video = undefined;
  }

  setVideo(asset: GalleryAsset, edited: PostVideo, part?: VideoPart): void {
    const { videoUrl, coverUrl, coverWidth, coverHeight, videoDuration } = edited;
    this.media = [asset];
    this.video = { videoUrl, coverUrl, coverWidth, coverHeight, videoDuration, part };
  }

  movePhoto(from: number, to: number): void {
    const media = [...this.media];
    media.splice(to, 0, ...media.splice(from, 1));
    this.media = media;
  }

  setPlace(place?: PickedLocation): void {
    this.place = place;
  }

  changeSettings(
    settings: Partial<Pick<PostDraft, 'visible' | 'replyPerm' | 'freeDownload' | 'hiddenInMap'>>,
  ): void {
    Object.assign(this, settings);
  }

  get snapshot(): StoredPostDraft {
    const { id, input, media, video, place, visible, replyPerm, freeDownload, hiddenInMap, checkInPlaceId } =
      this;
    return {
      id,
      text: input.text,
      mentions: input.mentioned,
      media: media.map(({ path }) => path),
      video,
      place,
      visible,
      replyPerm,
      freeDownload,
      hiddenInMap,
      clubId: checkInPlaceId,
      arrived: this.arrived,
      sent: this.sent,
    };
  }

  /**
   * `found` holds the media that still exist. The saved `clubId` is ignored: the page that opens the draft
   * sets it.
   */
  restore(
    { text, mentions, media, clubId, ...settings }: StoredPostDraft,
    found: readonly GalleryAsset[],
  ): void {
    this.input.reset(text, mentions);
    this.media = found;
    Object.assign(this, settings);
    if (!this.isVideo) this.video = undefined;
    this.place = chosenPlace(settings);
  }
}

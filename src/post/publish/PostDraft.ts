import { makeAutoObservable } from 'mobx';
import type { PostVideo } from '@/api/schema/gen/feed/v1/feed_pb';
import { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { LocalPath } from '@/device/files';
import type { GalleryAsset } from '@/device/gallery';
import type { VideoPart } from '@/device/videos/videos';
import type { PickedLocation } from '@/map/places/PickedLocation';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { isBlank } from '@/ui_kit/text/isBlank';
import { type PostSettings, type StoredPostDraft, type StoredVideo, settingsOf } from './PostDrafts';
import { type PostFile, postFilesOf } from './postFiles';

const MAX_POST_LENGTH = 500;
export const MAX_PHOTOS = 9;

/** The content and settings of a new post while the user edits them. */
export class PostDraft {
  id = Date.now();
  readonly input = new RichInputState(MAX_POST_LENGTH, ['mention', 'topic']);
  /** Up to nine photos in order, or one video. */
  media: readonly GalleryAsset[] = [];
  /** Set once the user has trimmed the video and chosen a cover. */
  video?: StoredVideo = undefined;
  place?: StoredPostDraft['place'] = undefined;
  settings: PostSettings = {
    visible: PostVisible.PUBLIC,
    replyPerm: PostReplyPerm.UNLIMITED,
    freeDownload: true,
    hiddenInMap: false,
  };
  /** The stored draft from which this one was restored. */
  restored?: StoredPostDraft = undefined;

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

  /** `edited` contains the paths of the trimmed video and its cover on the phone. */
  setVideo(asset: GalleryAsset, edited: PostVideo, part?: VideoPart): void {
    const { coverWidth, coverHeight, videoDuration } = edited;
    const videoUrl = edited.videoUrl as LocalPath;
    const coverUrl = edited.coverUrl as LocalPath;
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

  changeSettings(changes: Partial<PostSettings>): void {
    this.settings = { ...this.settings, ...changes };
  }

  get snapshot(): StoredPostDraft {
    const { id, input, media, video, place, settings, checkInPlaceId } = this;
    // `sendPost` has set these fields. Keep them, because the snapshot replaces the stored draft.
    const { arrived, sent } = this.restored ?? {};
    return {
      id,
      text: input.text,
      mentions: input.remainingMentions,
      media: media.map(({ path }) => path),
      video,
      place,
      ...settings,
      clubId: checkInPlaceId,
      arrived,
      sent,
    };
  }

  /**
   * Restores a stored draft. `media` contains its photos and videos that are still on the phone. The
   * place of a check-in isn't restored, because it depends on where the publish page was opened.
   */
  restore(stored: StoredPostDraft, media: readonly GalleryAsset[]): void {
    this.restored = stored;
    this.id = stored.id;
    this.input.reset(stored.text, stored.mentions);
    this.media = media;
    this.video = this.isVideo ? stored.video : undefined;
    this.place = stored.place;
    this.settings = settingsOf(stored);
  }

  /** Replaces the restored draft with a new, empty post. */
  reset(): void {
    this.restore(new PostDraft().snapshot, []);
    this.restored = undefined;
  }
}

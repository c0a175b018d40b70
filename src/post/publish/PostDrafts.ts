import type { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { submissionsOf } from '@/app/sync/Submissions';
import type { LocalPath } from '@/device/files';
import type { GalleryAsset } from '@/device/gallery';
import type { VideoPart } from '@/device/videos/videos';
import type { PickedLocation } from '@/map/places/PickedLocation';
import type { Mentions } from '@/ui_kit/richtext/parseRichText';

export interface PostSettings {
  visible: PostVisible;
  replyPerm: PostReplyPerm;
  freeDownload: boolean;
  hiddenInMap: boolean;
}

export function settingsOf(draft: StoredPostDraft): PostSettings {
  const { visible, replyPerm, freeDownload, hiddenInMap } = draft;
  return { visible, replyPerm, freeDownload, hiddenInMap };
}

/** An unpublished post as it is stored on the phone. */
export interface StoredPostDraft extends PostSettings {
  /** When the user started the post, as a Unix time in milliseconds. */
  id: number;
  text: string;
  mentions: Mentions;
  /** The gallery paths of the photos, in order, or of one video. */
  media: LocalPath[];
  video?: StoredVideo;
  /** Undefined if the author hasn't chosen a place. The post then gets their position when it is published. */
  place?: PickedLocation;
  clubId?: number;
  /** Maps the local path of each uploaded file to its path on the server. */
  arrived?: Record<string, string>;
  /**
   * The last version of this draft that was sent to the server, if the server didn't answer. That version may
   * have been published.
   */
  sent?: StoredPostDraft;
}

/**
 * Returns everything that the author can edit in a draft, to compare two versions. The place of a check-in is
 * left out, because it depends on where the publish page was opened.
 */
export const contentOf = ({ id, arrived, sent, clubId, text, ...rest }: StoredPostDraft) =>
  JSON.stringify([text.trim(), rest]);

/** A trimmed video and its cover, as files on the phone. */
export interface StoredVideo {
  videoUrl: LocalPath;
  coverUrl: LocalPath;
  coverWidth: number;
  coverHeight: number;
  videoDuration: number;
  /** Which part of the original video was kept. */
  part?: VideoPart;
}

/** Stores unpublished posts on the phone. A post stays here until the server has confirmed it. */
export class PostDrafts {
  constructor(
    private readonly services: Services,
    /**
     * Computed only once: pages save drafts even after a logout, when `currentUser` no longer knows the
     * account.
     */
    private readonly key = services.currentUser.unsentKey('post_drafts'),
  ) {}

  /** The last saved draft that isn't being sent. */
  get latest(): StoredPostDraft | undefined {
    return this.all.findLast(({ id }) => !submissionsOf(this.services).isPending('post', id));
  }

  /** Saves a draft. Resolves to false if the phone's storage is full. */
  save(post: StoredPostDraft): Promise<boolean> {
    return this.write([...this.all.filter(({ id }) => id !== post.id), post]);
  }

  /**
   * Saves a draft again, because the phone's storage may have been full before. Resolves to false if it still
   * is.
   */
  async saveAgain(id: number): Promise<boolean> {
    const post = this.find(id);
    return post !== undefined && this.save(post);
  }

  async remove(id: number): Promise<void> {
    const post = this.find(id);
    if (!post) return;
    await this.write(this.all.filter((other) => other.id !== id));
    await this.deleteUnusedFiles(trimmedFilesOf(post));
  }

  find(id: number): StoredPostDraft | undefined {
    return this.all.find((post) => post.id === id);
  }

  /** Returns the photos or the video of a draft, without those that were deleted from the phone. */
  async findMedia({ media, video }: StoredPostDraft): Promise<GalleryAsset[]> {
    const { gallery, files } = this.services.device;
    // Only the trimmed copy of a video can be published, even if its original is still on the phone.
    const isVideoMissing = video && !(await files.find(video.videoUrl));
    if (isVideoMissing) return [];
    const assets = await Promise.all(media.map((path) => gallery.find(path)));
    return assets.filter((asset) => asset !== undefined);
  }

  /** Deletes the given files, except for files that a draft still uses and files in the gallery. */
  async deleteUnusedFiles(paths: readonly LocalPath[]): Promise<void> {
    const { device, reportError } = this.services;
    const used = new Set(this.all.flatMap(trimmedFilesOf));
    const unused = paths.filter((path) => !used.has(path));
    await device.gallery.removeIfOutside(unused).catch(reportError);
  }

  private get all(): StoredPostDraft[] {
    return this.services.store.readJson(this.key, []);
  }

  private async write(posts: StoredPostDraft[]): Promise<boolean> {
    const { store } = this.services;
    if (posts.length > 0) return store.setString(this.key, JSON.stringify(posts));
    await store.remove(this.key);
    return true;
  }
}

/**
 * The files that belong only to the draft: a trimmed video and its cover. Photos and original videos are in
 * the gallery.
 */
const trimmedFilesOf = ({ video }: StoredPostDraft) => (video ? [video.videoUrl, video.coverUrl] : []);

export const postDraftsOf = sessionScoped((services) => new PostDrafts(services));

import type { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { submissionsOf } from '@/app/sync/Submissions';
import type { LocalPath } from '@/device/files';
import type { PickedLocation } from '@/map/places/LocationPickerController';
import type { VideoPart } from '@/media/video/Clip';
import type { Mentions } from '@/ui_kit/richtext/parseRichText';

/** A post that isn't on the server yet, as the phone keeps it. */
export interface StoredPostDraft {
  /** When it was begun. */
  id: number;
  text: string;
  mentions: Mentions;
  /** Photos in their order, or one video, as the phone's library has them. */
  media: LocalPath[];
  video?: StoredVideo;
  place?: PickedLocation;
  visible: PostVisible;
  replyPerm: PostReplyPerm;
  freeDownload: boolean;
  hiddenInMap: boolean;
  clubId?: number;
  /** Files that the server has already, by their paths on the phone: they aren't sent again. */
  arrived?: Record<string, string>;
  /** As it was sent last: as long as no answer has come, it may be there. */
  sent?: StoredPostDraft;
}

/**
 * The place that its author has chosen, or that he tells nobody. Otherwise it is where he was as he sent it, without a
 * name: by the next time he may be elsewhere.
 */
export const chosenPlace = ({ place }: Pick<StoredPostDraft, 'place'>) =>
  place?.address || !place?.latitude ? place : undefined;

/** What is sent of a video: the part that was cut out, and its cover. */
export interface StoredVideo {
  videoUrl: string;
  coverUrl: string;
  coverWidth: number;
  coverHeight: number;
  videoDuration: number;
  /** Where it was cut out of. */
  part?: VideoPart;
}

/** The posts that wait on the phone. One that is being sent stays here until the server has it. */
export class PostDrafts {
  constructor(
    private readonly services: Services,
    /** Pages of an account close after it has left, and must still find its drafts. */
    private readonly key = services.currentUser.unsentKey('post_drafts'),
  ) {}

  /** The one to go on with. */
  get latest(): StoredPostDraft | undefined {
    return this.all.findLast(({ id }) => !submissionsOf(this.services).isPending('post', id));
  }

  /** False when the phone is full: the post is a draft only until the app ends. */
  save(post: StoredPostDraft): Promise<boolean> {
    return this.write([...this.all.filter(({ id }) => id !== post.id), post]);
  }

  async remove(id: number): Promise<void> {
    const post = this.find(id);
    if (!post) return;
    await this.write(this.all.filter((kept) => kept.id !== id));
    await this.removeUnneeded(filesOf(post));
  }

  find(id: number): StoredPostDraft | undefined {
    return this.all.find((post) => post.id === id);
  }

  /** Of the files that were made for posts, those that no draft holds. The phone's library stays as it is. */
  async removeUnneeded(made: readonly LocalPath[]): Promise<void> {
    const needed = new Set(this.all.flatMap(filesOf));
    await this.services.device.gallery.removeOthers(made.filter((path) => !needed.has(path)));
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

const filesOf = ({ video }: StoredPostDraft) =>
  video ? ([video.videoUrl, video.coverUrl] as LocalPath[]) : [];

export const postDraftsOf = sessionScoped((services) => new PostDrafts(services));

import { ConnectError } from '@connectrpc/connect';
import { FeedPost } from '@/api/client/feed';
import { untilReachable } from '@/api/client/untilReachable';
import type { PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { photoKey } from '@/app/sync/photoKey';
import { requireReply } from '@/app/sync/requireReply';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { submissionsOf } from '@/app/sync/Submissions';
import { type TextKey, t } from '@/app/texts/texts';
import { canBeAfter } from '@/app/timeLabels';
import type { GalleryAsset } from '@/device/gallery';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAlreadyPublished } from '../showAlreadyPublished';
import { MediaCompressor, pendingUploads, postFilesOf } from './MediaCompressor';
import { chosenPlace, type PostDrafts, postDraftsOf, type StoredPostDraft } from './PostDrafts';
import { publishProgress } from './publishProgress';
import { createPostInfo, createPublishRequest } from './publishRequest';
import { PostUploadError, uploadPostFiles } from './uploadPostFiles';

export interface PublishJob {
  post: StoredPostDraft;
  media: readonly GalleryAsset[];
  /** Has usually compressed the files already, while the user was writing. */
  compressor: MediaCompressor;
}

/**
 * Publishes posts in the background. `publish` submits a post through `Submissions`, which calls `send` and
 * the other methods below, and continues after a restart of the app. The post stays a draft until the server
 * confirms it.
 */
export class PostPublisher {
  /** Posts that were submitted since the app started, by draft id. */
  private readonly jobs = new Map<number, PublishJob>();

  constructor(
    private readonly services: Services,
    private readonly drafts: PostDrafts,
    /** Aborted on logout. Pending posts resume when the account logs in again. */
    private readonly signal: AbortSignal,
  ) {}

  /** Called on logout. */
  end(): void {
    publishProgress.finishAll();
  }

  async publish(job: PublishJob): Promise<void> {
    const { id } = job.post;
    this.jobs.set(id, job);
    void this.drafts.save(job.post);
    await submissionsOf(this.services).submit(postSubmission, id);
    this.jobs.delete(id);
  }

  /**
   * Uploads the files of a post, then publishes it. If that fails, shows the reason and resolves to
   * undefined. Throws a `ConnectError` if the server doesn't answer.
   */
  async send(id: number): Promise<PostPublicInfo | undefined> {
    const job = this.jobs.get(id) ?? (await this.restoreJob(id));
    if (!job) return undefined;
    const { compressor } = job;
    const isCompressed = compressor.progressOf(pendingUploads(job.post)) === 1;
    const progress = publishProgress.add(isCompressed ? 'upload' : 'compress');
    const onUploaded = (post: StoredPostDraft) => {
      job.post = post;
      return this.drafts.save(post);
    };
    try {
      await uploadPostFiles(job.post, { compressor, progress, signal: this.signal, onUploaded });
      progress.update('publish', 0);
      return await this.sendRequest(job);
    } catch (error) {
      this.signal.throwIfAborted();
      if (error instanceof ConnectError) throw error;
      const reason = error instanceof PostUploadError ? error.reason : 'postKeptAsDraft';
      showPublishError((await this.drafts.save(job.post)) ? reason : 'phoneFull');
      this.services.reportError(error);
      return undefined;
    } finally {
      publishProgress.finish(progress);
    }
  }

  private async sendRequest(job: PublishJob): Promise<PostPublicInfo | undefined> {
    const { sent, ...post } = job.post;
    // Remembers the sent version. If the server doesn't answer, `findExisting` looks for that version.
    job.post = { ...post, sent: post };
    await this.drafts.save(job.post);
    const request = createPublishRequest(post, job.media);
    const reply = await FeedPost.publish(request);
    if (reply) return createPostInfo(reply.postId, request, this.services.currentUser.profile);
    // The server has refused the post, so it can't be online.
    await this.drafts.save(post);
    return undefined;
  }

  /** Recreates the job of a post that was submitted before the app was restarted. */
  private async restoreJob(id: number): Promise<PublishJob | undefined> {
    const post = this.drafts.find(id);
    if (!post) return undefined;
    const { gallery } = this.services.device;
    const media = await Promise.all(post.media.map((path) => gallery.find(path)));
    const compressor = new MediaCompressor(this.services);
    return { post, media: media.filter((asset) => asset !== undefined), compressor };
  }

  /**
   * Finds the post that an earlier, unanswered attempt has published. If the draft was edited since, the user
   * is told about that post, and the draft is published as a new one.
   */
  async findExisting(id: number, since: number): Promise<PostPublicInfo | undefined> {
    const post = this.drafts.find(id);
    if (!post) return undefined;
    const { sent = post } = post;
    const published = await this.findPublished(sent, since);
    if (!published || contentOf(sent) === contentOf(post)) return published;
    await showAlreadyPublished(published);
    return undefined;
  }

  async onSuccess(id: number, info: PostPublicInfo): Promise<void> {
    const post = this.drafts.find(id);
    this.jobs.get(id)?.compressor.stop();
    postStoreOf(this.services).addPublished(info, post?.clubId);
    showToast(t('published'));
    await this.drafts.remove(id);
  }

  async onUnconfirmed(id: number): Promise<void> {
    const post = this.drafts.find(id);
    const isSaved = post !== undefined && (await this.drafts.save(post));
    showToast(t(isSaved ? 'postKeptAsDraft' : 'phoneFull'));
  }

  onAbandoned(id: number): void {
    // If there is no draft, the post was published, but the app was closed before it removed the submission.
    if (this.drafts.find(id)) showPublishError('postKeptAsDraft');
  }

  /**
   * Deletes a draft. If an attempt to publish it got no answer, checks whether the post is online after all.
   */
  discard(post: StoredPostDraft): Promise<void> {
    if (post.sent) void submissionsOf(this.services).submit(discardedPostSubmission, post.sent);
    return this.drafts.remove(post.id);
  }

  /** Tells the user if a discarded draft was published nevertheless. */
  async checkDiscarded(post: StoredPostDraft): Promise<true> {
    await untilReachable(0);
    const published = await this.findPublished(post, post.id);
    if (published) await showAlreadyPublished(published);
    return true;
  }

  /**
   * Finds a published post by its text and files. Another post can match too, so don't edit or delete the
   * result.
   */
  private async findPublished(post: StoredPostDraft, since: number): Promise<PostPublicInfo | undefined> {
    const { list } = requireReply(await FeedPost.getListBySelf(20, 0));
    // Another account may have logged in during the request.
    this.signal.throwIfAborted();
    const fileKeys = postFilesOf(post).map(({ path }) => photoKey(post.arrived?.[path] ?? ''));
    return list.find(({ forwardUser, content, images, video, releaseTime }) => {
      const urls = video?.videoUrl ? [video.coverUrl, video.videoUrl] : images.map(({ url }) => url);
      return (
        !forwardUser &&
        content === post.text.trim() &&
        urls.map(photoKey).join() === fileKeys.join() &&
        canBeAfter(releaseTime, since)
      );
    });
  }
}

export const postPublisherOf = sessionScoped(
  (services, signal) => new PostPublisher(services, postDraftsOf(services), signal),
);

/** Submits a post or a check-in, identified by the id of its draft. */
export const postSubmission: SubmissionKind<number, PostPublicInfo> = {
  name: 'post',
  send: (services, id) => postPublisherOf(services).send(id),
  findExisting: (services, id, since) => postPublisherOf(services).findExisting(id, since),
  onSuccess: (services, id, info) => postPublisherOf(services).onSuccess(id, info),
  onUnconfirmed: (services, id) => postPublisherOf(services).onUnconfirmed(id),
  onAbandoned: (services, id) => postPublisherOf(services).onAbandoned(id),
};

/**
 * Checks a discarded draft that may have been published. This is a submission, so that it survives a restart.
 */
export const discardedPostSubmission: SubmissionKind<StoredPostDraft, true> = {
  name: 'discarded_post',
  send: (services, post) => postPublisherOf(services).checkDiscarded(post),
  findExisting: (services, post) => postPublisherOf(services).checkDiscarded(post),
  // The user has discarded the draft, so a failed check isn't worth a message.
  onUnconfirmed() {},
};

/**
 * Returns everything that the author can edit in a draft, to compare two versions. The place of a check-in is
 * left out, because it depends on where the publish page was opened.
 */
const contentOf = ({ id, arrived, sent, clubId, text, place, ...rest }: StoredPostDraft) =>
  JSON.stringify([text.trim(), chosenPlace({ place }), rest]);

const showPublishError = (reason: TextKey) => showToast(t('publishFailedBecause', { x: t(reason) }));

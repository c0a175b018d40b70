import { ConnectError } from '@connectrpc/connect';
import { FeedPost } from '@/api/client/feed';
import type { PostPublicInfo } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { submissionsOf } from '@/app/sync/Submissions';
import { type TextKey, t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAlreadyPublished } from '../showAlreadyPublished';
import { findPublishedPost } from './findPublishedPost';
import { MediaCompressor } from './MediaCompressor';
import { chosenPlace, type PostDrafts, postDraftsOf, type StoredPostDraft } from './PostDrafts';
import { pendingUploads } from './postFiles';
import { publishProgress } from './publishProgress';
import { createPostInfo, createPublishRequest } from './publishRequest';
import { PostUploadError, uploadPostFiles } from './uploadPostFiles';

export interface PublishJob {
  post: StoredPostDraft;
  media: readonly GalleryAsset[];
  /**
   * Starts compressing while the user is still writing, so the files are usually ready when the user submits
   * the post.
   */
  compressor: MediaCompressor;
}

/**
 * Publishes posts in the background, even after a restart of the app. `publish` submits a post through
 * `Submissions`, which then calls `send` and the other methods below. The post stays a draft until the server
 * confirms it.
 */
export class PostPublisher {
  /** The posts that are being published, by draft id. */
  private readonly jobs = new Map<number, PublishJob>();

  constructor(
    private readonly services: Services,
    private readonly drafts: PostDrafts,
    /** Aborted on logout. Pending posts resume when the account logs in again. */
    private readonly signal: AbortSignal,
  ) {}

  /** Called on logout. */
  end(): void {
    // The phone compresses only one video at a time, so the next user's videos would have to wait.
    for (const id of this.jobs.keys()) this.endJob(id);
    publishProgress.finishAll();
  }

  async publish(job: PublishJob): Promise<void> {
    const { id } = job.post;
    this.jobs.set(id, job);
    void this.drafts.save(job.post);
    await submissionsOf(this.services).submit(postSubmission, id);
  }

  /** Called when the post is published or has failed. */
  endJob(id: number): void {
    this.jobs.get(id)?.compressor.stop();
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
      // Rethrow the error after a logout or a connection failure. The submission then continues after the
      // next login, or once the server can be reached.
      if (this.signal.aborted || error instanceof ConnectError) throw error;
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
    // The server has refused this version, so it can't have been published. Remove `sent` from the draft.
    await this.drafts.save(post);
    return undefined;
  }

  /** Recreates the job of a post that was submitted before the app was restarted. */
  private async restoreJob(id: number): Promise<PublishJob | undefined> {
    const post = this.drafts.find(id);
    if (!post) return undefined;
    const media = await this.drafts.findMedia(post);
    this.signal.throwIfAborted();
    const job = { post, media, compressor: new MediaCompressor(this.services) };
    this.jobs.set(id, job);
    return job;
  }

  /**
   * Finds the post that was published although the server's answer got lost. If the user has edited the draft
   * since, shows that post in a dialog and resolves to undefined, so that the draft is published as a new
   * post.
   */
  async findExisting(id: number, since: number): Promise<PostPublicInfo | undefined> {
    const post = this.drafts.find(id);
    if (!post) return undefined;
    const { sent = post } = post;
    const published = await findPublishedPost(sent, since, this.signal);
    // The user may have edited the draft during the search.
    const current = this.drafts.find(id) ?? post;
    if (!published || contentOf(sent) === contentOf(current)) return published;
    await showAlreadyPublished(published);
    return undefined;
  }

  async onSuccess(id: number, info: PostPublicInfo): Promise<void> {
    const post = this.drafts.find(id);
    this.endJob(id);
    postStoreOf(this.services).addPublished(info, post?.clubId);
    showToast(t('published'));
    await this.drafts.remove(id);
  }

  async onUnanswered(id: number): Promise<void> {
    const post = this.drafts.find(id);
    const isSaved = post !== undefined && (await this.drafts.save(post));
    showToast(t(isSaved ? 'postKeptAsDraft' : 'phoneFull'));
  }

  onAbandoned(id: number): void {
    // If the draft no longer exists, the post was published, so don't show an error. The app was closed
    // before it could remove the submission.
    if (this.drafts.find(id)) showPublishError('postKeptAsDraft');
  }
}

export const postPublisherOf = sessionScoped(
  (services, signal) => new PostPublisher(services, postDraftsOf(services), signal),
);

/** Submits a post or a check-in (a post that is published at a place), identified by the id of its draft. */
export const postSubmission: SubmissionKind<number, PostPublicInfo> = {
  name: 'post',
  send: (services, id) => postPublisherOf(services).send(id),
  findExisting: (services, id, since) => postPublisherOf(services).findExisting(id, since),
  onSuccess: (services, id, info) => postPublisherOf(services).onSuccess(id, info),
  rollback: (services, id) => postPublisherOf(services).endJob(id),
  onUnanswered: (services, id) => postPublisherOf(services).onUnanswered(id),
  onAbandoned: (services, id) => postPublisherOf(services).onAbandoned(id),
};

/**
 * Returns everything that the author can edit in a draft, to compare two versions. The place of a check-in is
 * left out, because it depends on where the publish page was opened.
 */
export const contentOf = ({ id, arrived, sent, clubId, text, place, ...rest }: StoredPostDraft) =>
  JSON.stringify([text.trim(), chosenPlace({ place }), rest]);

const showPublishError = (reason: TextKey) => showToast(t('publishFailedBecause', { x: t(reason) }));

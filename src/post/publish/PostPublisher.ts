import { create } from '@bufbuild/protobuf';
import { ConnectError } from '@connectrpc/connect';
import { FeedPost } from '@/api/client/feed';
import { untilReachable } from '@/api/client/untilReachable';
import { type PostPublicInfo, PostPublicInfoSchema, PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { photoKey } from '@/app/sync/photoKey';
import { requireReply, type SubmissionKind, submissionsOf } from '@/app/sync/Submissions';
import { type TextKey, t } from '@/app/texts/texts';
import { canBeAfter } from '@/app/timeLabels';
import type { GalleryAsset } from '@/device/gallery';
import { isTemporaryFailure, UploadRefusal } from '@/device/http';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { uploadCompressed, uploadVideo } from '@/media/upload/uploadImage';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAlreadyPublished } from '../showAlreadyPublished';
import { MediaCompressor, type MediaPiece, pendingUploads, piecesOf } from './MediaCompressor';
import { chosenPlace, type PostDrafts, postDraftsOf, type StoredPostDraft } from './PostDrafts';
import { type JobProgress, publishProgress } from './publishProgress';

export interface PublishJob {
  post: StoredPostDraft;
  media: readonly GalleryAsset[];
  compressor: MediaCompressor;
}

/** Publishes posts in the background. A failed post becomes a draft again and keeps the files already uploaded. */
export class PostPublisher {
  /** Posts that were submitted since the app started, by draft id. */
  private readonly jobs = new Map<number, PublishJob>();

  constructor(
    private readonly services: Services,
    private readonly drafts: PostDrafts,
    /** Aborted on logout. Pending posts resume when the account logs in again. */
    private readonly signal: AbortSignal,
  ) {}

  end(): void {
    publishProgress.endAll();
  }

  async publish(job: PublishJob): Promise<void> {
    const { id } = job.post;
    this.jobs.set(id, job);
    void this.drafts.save(job.post);
    await submissionsOf(this.services).submit(postSubmission, id);
    this.jobs.delete(id);
  }

  /** Publishes a post. Returns a version of it that lists can show until the server's own is loaded. */
  async send(id: number): Promise<PostPublicInfo | undefined> {
    const job = this.jobs.get(id) ?? (await this.restoreJob(id));
    if (!job) return undefined;
    const pieces = pendingUploads(job.post);
    const progress = publishProgress.begin(job.compressor.shareOf(pieces) === 1 ? 'upload' : 'prepare');
    try {
      const files = await this.prepare(pieces, job.compressor, progress);
      const remotePaths = await this.upload(job, files, progress);
      progress.show('publish', 0);
      const request = requestOf(job, remotePaths);
      const { sent, ...post } = job.post;
      job.post = { ...post, sent: post };
      await this.drafts.save(job.post);
      const reply = await FeedPost.publish(request);
      if (!reply) await this.drafts.save(post);
      return reply && this.infoOf(reply.postId, request);
    } catch (error) {
      this.signal.throwIfAborted();
      if (error instanceof ConnectError) throw error;
      const reason = error instanceof Failure ? error.text : 'postKeptAsDraft';
      showPublishError((await this.drafts.save(job.post)) ? reason : 'phoneFull');
      this.services.reportError(error);
      return undefined;
    } finally {
      publishProgress.end(progress);
    }
  }

  /**
   * Finds the post that an earlier, unanswered attempt has published. If the draft was edited since, the user is told
   * about that post, and the draft is published as a new one.
   */
  async find(id: number, since: number): Promise<PostPublicInfo | undefined> {
    const post = this.drafts.find(id);
    if (!post) return undefined;
    const { sent = post } = post;
    const published = await this.findPublished(sent, since);
    if (!published || contentOf(sent) === contentOf(post)) return published;
    await showAlreadyPublished(published);
    return undefined;
  }

  /** Deletes a draft. If an attempt to publish it got no answer, checks whether the post is online after all. */
  discard(post: StoredPostDraft): Promise<void> {
    if (post.sent) void submissionsOf(this.services).submit(discardedPostSubmission, post.sent);
    return this.drafts.remove(post.id);
  }

  /** Finds a published post by its text and files. Another post can match too, so don't edit or delete the result. */
  async findPublished(post: StoredPostDraft, since: number): Promise<PostPublicInfo | undefined> {
    const { list } = requireReply(await FeedPost.getListBySelf(20, 0));
    // Another account may have logged in during the request.
    this.signal.throwIfAborted();
    const sent = piecesOf(post).map(({ path }) => photoKey(post.arrived?.[path] ?? ''));
    return list.find(({ forwardUser, content, images, video, releaseTime }) => {
      const files = video?.videoUrl ? [video.coverUrl, video.videoUrl] : images.map(({ url }) => url);
      return (
        !forwardUser &&
        content === post.text.trim() &&
        files.map(photoKey).join() === sent.join() &&
        canBeAfter(releaseTime, since)
      );
    });
  }

  async finish(id: number, info: PostPublicInfo): Promise<void> {
    const post = this.drafts.find(id);
    this.jobs.get(id)?.compressor.stop();
    postStoreOf(this.services).addPublished(info, post?.clubId);
    showToast(t('published'));
    await this.drafts.remove(id);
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

  private async prepare(
    pieces: readonly MediaPiece[],
    compressor: MediaCompressor,
    progress: JobProgress,
  ): Promise<Map<MediaPiece, Blob>> {
    const timer = setInterval(() => progress.show('prepare', compressor.shareOf(pieces)), 100);
    try {
      const files = await Promise.all(pieces.map((piece) => compressor.take(piece)));
      return new Map(files.map((file, index) => [pieces[index]!, file]));
    } catch (error) {
      throw new Failure(isTemporaryFailure(error) ? 'postNotUploaded' : 'postFileUnreadable', error);
    } finally {
      clearInterval(timer);
    }
  }

  /** Maps local paths to paths on the server. Each upload is saved at once, so that a retry continues after it. */
  private async upload(
    job: PublishJob,
    files: ReadonlyMap<MediaPiece, Blob>,
    progress: JobProgress,
  ): Promise<Record<string, string>> {
    const totalBytes = [...files.values()].reduce((sum, { size }) => sum + size, 0);
    const arrived = { ...job.post.arrived };
    let uploadedBytes = 0;
    for (const [piece, file] of files) {
      const { path } = piece;
      const onProgress = (sent: number, all: number) =>
        progress.show('upload', (uploadedBytes + (file.size * sent) / all) / totalBytes);
      arrived[path] = await uploadFile(piece, file, onProgress, this.signal);
      uploadedBytes += file.size;
      progress.show('upload', uploadedBytes / totalBytes);
      job.post = { ...job.post, arrived };
      this.signal.throwIfAborted();
      await this.drafts.save(job.post);
    }
    return arrived;
  }

  private infoOf(postId: number, request: ReturnType<typeof requestOf>): PostPublicInfo {
    const { userId, nickname, avatar, vipLevel, isVerified } = this.services.currentUser.profile;
    const { mentions, hiddenInMap, clubId, ...shown } = request;
    return create(PostPublicInfoSchema, {
      ...shown,
      ...{ postId, sourceId: postId, type: shown.video ? PostType.VIDEO : PostType.PICTURE },
      author: { userId, nickname, avatar, vipLevel, isVerified },
      hdImages: shown.images.map(({ url }) => url),
      releaseTime: t('justNow'),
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
  findExisting: (services, id, since) => postPublisherOf(services).find(id, since),
  onSuccess: (services, id, info) => postPublisherOf(services).finish(id, info),
  async onUnconfirmed(services, id) {
    const drafts = postDraftsOf(services);
    const post = drafts.find(id);
    showToast(t(post && (await drafts.save(post)) ? 'postKeptAsDraft' : 'phoneFull'));
  },
  onAbandoned(services, id) {
    // Without a draft the post was published, but the app was closed before it could remove the submission.
    if (postDraftsOf(services).find(id)) showPublishError('postKeptAsDraft');
  },
};

async function checkDiscarded(services: Services, post: StoredPostDraft): Promise<true> {
  const publisher = postPublisherOf(services);
  await untilReachable(0);
  const published = await publisher.findPublished(post, post.id);
  if (published) await showAlreadyPublished(published);
  return true;
}

/** Tells the user if a discarded draft was published after all. Needed if an attempt to send it got no answer. */
export const discardedPostSubmission: SubmissionKind<StoredPostDraft, true> = {
  name: 'discarded_post',
  send: checkDiscarded,
  findExisting: checkDiscarded,
  // The user has discarded the draft, so a failed check isn't worth a message.
  onUnconfirmed() {},
};

/** What the author can edit, for comparison. `clubId` is left out: it depends on where the publish page was opened. */
const contentOf = ({ id, arrived, sent, clubId, text, place, ...rest }: StoredPostDraft) =>
  JSON.stringify([text.trim(), chosenPlace({ place }), rest]);

const showPublishError = (reason: TextKey) => showToast(t('publishFailedBecause', { x: t(reason) }));

class Failure extends Error {
  constructor(
    readonly text: TextKey,
    cause: unknown,
  ) {
    super(text, { cause });
  }
}

/** A phone that switches networks aborts its uploads. Shortly after, they work again. */
const RETRY_MS = 2000;

/** Retries once. The second attempt gets new credentials, because the storage may reject the cached ones early. */
async function uploadFile(
  { kind }: MediaPiece,
  file: Blob,
  onProgress: (sent: number, total: number) => void,
  signal: AbortSignal,
): Promise<string> {
  const attempt = async () => {
    signal.throwIfAborted();
    return kind === 'video'
      ? uploadVideo(file, onProgress, signal)
      : uploadCompressed(file, kind, onProgress, signal);
  };
  try {
    return await attempt().catch(async (error) => {
      if (!(error instanceof UploadRefusal)) await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
      return attempt();
    });
  } catch (error) {
    throw new Failure('postNotUploaded', error);
  }
}

function requestOf({ post, media }: PublishJob, remotePaths: Record<string, string>) {
  const { text, video, place, mentions, visible, replyPerm, freeDownload, hiddenInMap, clubId } = post;
  const images = media.map(({ path, width, height }) => ({ url: remotePaths[path]!, width, height }));
  return {
    content: text.trim(),
    mentions,
    images: video ? [] : images,
    video: video && {
      ...video,
      coverUrl: remotePaths[video.coverUrl],
      videoUrl: remotePaths[video.videoUrl],
    },
    address: place?.address,
    lat: place?.latitude,
    lng: place?.longitude,
    visible,
    replyPerm,
    freeDownload,
    hiddenInMap,
    clubId,
  };
}

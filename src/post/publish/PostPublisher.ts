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
import { isSince } from '@/app/timeLabels';
import type { GalleryAsset } from '@/device/gallery';
import { isUnreached, UploadRefusal } from '@/device/http';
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

/** Sends posts while the user has long gone on. One that fails is a draft again, with all that has arrived of it. */
export class PostPublisher {
  /** What this run of the app was told to send, by the ids of the drafts. */
  private readonly jobs = new Map<number, PublishJob>();

  constructor(
    private readonly services: Services,
    private readonly drafts: PostDrafts,
    /** Aborted once the account has left: what is on its way goes on when it returns. */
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

  /** Gives the post as lists show it until the server tells more. */
  async send(id: number): Promise<PostPublicInfo | undefined> {
    const job = this.jobs.get(id) ?? (await this.restore(id));
    if (!job) return undefined;
    const pieces = pendingUploads(job.post);
    const progress = publishProgress.begin(job.compressor.shareOf(pieces) === 1 ? 'upload' : 'prepare');
    try {
      const files = await this.prepare(pieces, job.compressor, progress);
      const addresses = await this.upload(job, files, progress);
      progress.show('publish', 0);
      const request = requestOf(job, addresses);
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
      tellUnpublished((await this.drafts.save(job.post)) ? reason : 'phoneFull');
      this.services.reportError(error);
      return undefined;
    } finally {
      publishProgress.end(progress);
    }
  }

  /** What has been made of the draft. Where its author has changed that since, he hears of it, and has another post. */
  async find(id: number, since: number): Promise<PostPublicInfo | undefined> {
    const post = this.drafts.find(id);
    if (!post) return undefined;
    const { sent = post } = post;
    const made = await this.findMade(sent, since);
    if (!made || contentOf(sent) === contentOf(post)) return made;
    await showAlreadyPublished(made);
    return undefined;
  }

  /** Its author throws it away, and thinks that nobody has seen it. */
  discard(post: StoredPostDraft): Promise<void> {
    if (post.sent) void submissionsOf(this.services).submit(discardedPostSubmission, post.sent);
    return this.drafts.remove(post.id);
  }

  /** By its words and files: another one may look the same, so nothing that is there is changed or deleted on this word. */
  async findMade(post: StoredPostDraft, since: number): Promise<PostPublicInfo | undefined> {
    const { list } = requireReply(await FeedPost.getListBySelf(20, 0));
    // That may take so long that somebody else has logged in.
    this.signal.throwIfAborted();
    const sent = piecesOf(post).map(({ path }) => photoKey(post.arrived?.[path] ?? ''));
    return list.find(({ forwardUser, content, images, video, releaseTime }) => {
      const files = video?.videoUrl ? [video.coverUrl, video.videoUrl] : images.map(({ url }) => url);
      return (
        !forwardUser &&
        content === post.text.trim() &&
        files.map(photoKey).join() === sent.join() &&
        isSince(releaseTime, since)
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

  /** What an earlier run of the app had begun. */
  private async restore(id: number): Promise<PublishJob | undefined> {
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
      throw new Failure(isUnreached(error) ? 'postNotUploaded' : 'postFileUnreadable', error);
    } finally {
      clearInterval(timer);
    }
  }

  /** Gives the object paths by the paths on the phone. What has arrived stays known when a later file doesn't. */
  private async upload(
    job: PublishJob,
    files: ReadonlyMap<MediaPiece, Blob>,
    progress: JobProgress,
  ): Promise<Record<string, string>> {
    const total = [...files.values()].reduce((sum, { size }) => sum + size, 0);
    const arrived = { ...job.post.arrived };
    let before = 0;
    for (const [piece, file] of files) {
      const { path } = piece;
      const onProgress = (sent: number, all: number) =>
        progress.show('upload', (before + (file.size * sent) / all) / total);
      arrived[path] = await send(piece, file, onProgress, this.signal);
      before += file.size;
      progress.show('upload', before / total);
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

/** A post, or a check-in, by the id of its draft. */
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
    // Without its draft it has been finished, and the app was ended a moment too early.
    if (postDraftsOf(services).find(id)) tellUnpublished('postKeptAsDraft');
  },
};

async function lookForDiscarded(services: Services, post: StoredPostDraft): Promise<true> {
  const publisher = postPublisherOf(services);
  await untilReachable(0);
  const made = await publisher.findMade(post, post.id);
  if (made) await showAlreadyPublished(made);
  return true;
}

/** A draft was thrown away of which nobody knows whether it is there. */
export const discardedPostSubmission: SubmissionKind<StoredPostDraft, true> = {
  name: 'discarded_post',
  send: lookForDiscarded,
  findExisting: lookForDiscarded,
  // Its author has forgotten it.
  onUnconfirmed() {},
};

/** What its author has made of it, wherever he goes on with it. */
const contentOf = ({ id, arrived, sent, clubId, text, place, ...rest }: StoredPostDraft) =>
  JSON.stringify([text.trim(), chosenPlace({ place }), rest]);

const tellUnpublished = (reason: TextKey) => showToast(t('publishFailedBecause', { x: t(reason) }));

class Failure extends Error {
  constructor(
    readonly text: TextKey,
    cause: unknown,
  ) {
    super(text, { cause });
  }
}

/** In ms. A phone that changes from one network to another breaks off what goes up, and can go on a moment later. */
const RETRY_DELAY = 2000;

/** The store may refuse a credential before its time: a second attempt comes with a new one. */
async function send(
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
      if (!(error instanceof UploadRefusal)) await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY));
      return attempt();
    });
  } catch (error) {
    throw new Failure('postNotUploaded', error);
  }
}

function requestOf({ post, media }: PublishJob, addresses: Record<string, string>) {
  const { text, video, place, mentions, visible, replyPerm, freeDownload, hiddenInMap, clubId } = post;
  const images = media.map(({ path, width, height }) => ({ url: addresses[path]!, width, height }));
  return {
    content: text.trim(),
    mentions,
    images: video ? [] : images,
    video: video && {
      ...video,
      coverUrl: addresses[video.coverUrl],
      videoUrl: addresses[video.videoUrl],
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

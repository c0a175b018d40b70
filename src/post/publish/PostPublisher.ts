import { create } from '@bufbuild/protobuf';
import { ConnectError } from '@connectrpc/connect';
import { FeedPost } from '@/api/client/feed';
import { untilReachable } from '@/api/client/untilReachable';
import { type PostPublicInfo, PostPublicInfoSchema, PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import { nameOfPhoto } from '@/app/choices/mutations';
import { answered, type SubmissionKind, submissionsOf } from '@/app/choices/Submissions';
import type { Services } from '@/app/services';
import { ofSession } from '@/app/session/Session';
import { type TextKey, t } from '@/app/texts/texts';
import { isSince } from '@/app/timeLabels';
import type { GalleryAsset } from '@/device/gallery';
import { isUnreached, UploadRefusal } from '@/device/http';
import { settings } from '@/feed/store/PostStore';
import { openPostPage } from '@/feed/store/postHelpers';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { uploadCompressed, uploadVideo } from '@/media/upload/uploadImage';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showToast } from '@/ui_kit/feedback/overlay';
import { chosenPlace, type KeptPost, type PostDrafts, postDraftsOf } from './PostDrafts';
import { type MediaPiece, missingOf, PreparedMedia, piecesOf } from './PreparedMedia';
import { type JobProgress, publishProgress } from './publishProgress';

export interface PublishJob {
  post: KeptPost;
  media: readonly GalleryAsset[];
  prepared: PreparedMedia;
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
    void this.drafts.keep(job.post);
    await submissionsOf(this.services).submit(publishing, id);
    this.jobs.delete(id);
  }

  /** Gives the post as lists show it until the server tells more. */
  async send(id: number): Promise<PostPublicInfo | undefined> {
    const job = this.jobs.get(id) ?? (await this.restore(id));
    if (!job) return undefined;
    const pieces = missingOf(job.post);
    const progress = publishProgress.begin(job.prepared.shareOf(pieces) === 1 ? 'upload' : 'prepare');
    try {
      const files = await this.prepare(pieces, job.prepared, progress);
      const addresses = await this.upload(job, files, progress);
      progress.show('publish', 0);
      const request = requestOf(job, addresses);
      await this.takeBack(job.post);
      const { sent, ...post } = job.post;
      job.post = { ...post, sent: post };
      await this.drafts.keep(job.post);
      const reply = await FeedPost.publish(request);
      if (!reply) await this.drafts.keep(post);
      return reply && this.infoOf(reply.postId, request);
    } catch (error) {
      this.signal.throwIfAborted();
      if (error instanceof ConnectError) throw error;
      const reason = error instanceof Failure ? error.text : 'postKeptAsDraft';
      tellUnpublished((await this.drafts.keep(job.post)) ? reason : 'phoneFull');
      this.services.reportError(error);
      return undefined;
    } finally {
      publishProgress.end(progress);
    }
  }

  /** What has been made of the draft, unless that says something else by now. */
  async find(id: number, since: number): Promise<PostPublicInfo | undefined> {
    const post = this.jobs.get(id)?.post ?? this.drafts.find(id);
    if (!post || (post.sent && lastingOf(post.sent) !== lastingOf(post))) return undefined;
    return this.findMade(post, since);
  }

  /** Its author throws it away, and with it what may have been made of it. */
  discard(post: KeptPost): Promise<void> {
    if (post.sent) void submissionsOf(this.services).submit(discarding, post);
    return this.drafts.remove(post.id);
  }

  /**
   * What may have been made of the draft as it was sent before goes. Only its files tell it from any other post: without
   * them nothing is deleted, and its author hears what is there.
   */
  async takeBack({ id, sent }: KeptPost): Promise<void> {
    const made = sent && (await this.findMade(sent, id));
    if (!made) return;
    if (sent.media.length > 0) await postStoreOf(this.services).delete(made.postId);
    else void tellOfEarlier(made);
  }

  private async findMade(post: KeptPost, since: number): Promise<PostPublicInfo | undefined> {
    const { list } = answered(await FeedPost.getListBySelf(20, 0));
    // That may take so long that somebody else has logged in.
    this.signal.throwIfAborted();
    const sent = piecesOf(post).map(({ path }) => nameOfPhoto(post.arrived?.[path] ?? ''));
    return list.find((one) => {
      const { forwardUser, content, images, video, releaseTime } = one;
      const files = video?.videoUrl ? [video.coverUrl, video.videoUrl] : images.map(({ url }) => url);
      return (
        !forwardUser &&
        content === post.text.trim() &&
        files.map(nameOfPhoto).join() === sent.join() &&
        // One that may be another is left as it is: it must be set up as this one is to be.
        (sent.length > 0 || settings.every((name) => one[name] === post[name])) &&
        isSince(releaseTime, since)
      );
    });
  }

  async finish(id: number, info: PostPublicInfo): Promise<void> {
    const post = this.jobs.get(id)?.post ?? this.drafts.find(id);
    this.jobs.get(id)?.prepared.stop();
    const posts = postStoreOf(this.services);
    posts.addPublished(info, post?.clubId);
    // Its author may have set it up otherwise since it was sent.
    for (const name of settings)
      if (post && post[name] !== info[name]) posts.set(info.postId, name, post[name]);
    showToast(t('published'));
    await this.drafts.remove(id);
  }

  /** What an earlier run of the app had begun. */
  private async restore(id: number): Promise<PublishJob | undefined> {
    const post = this.drafts.find(id);
    if (!post) return undefined;
    const { gallery } = this.services.device;
    const media = await Promise.all(post.media.map((path) => gallery.find(path)));
    const prepared = new PreparedMedia(this.services);
    return { post, media: media.filter((asset) => asset !== undefined), prepared };
  }

  private async prepare(
    pieces: readonly MediaPiece[],
    prepared: PreparedMedia,
    progress: JobProgress,
  ): Promise<Map<MediaPiece, Blob>> {
    const timer = setInterval(() => progress.show('prepare', prepared.shareOf(pieces)), 100);
    try {
      const files = await Promise.all(pieces.map((piece) => prepared.take(piece)));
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
      await this.drafts.keep(job.post);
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

export const postPublisherOf = ofSession(
  (services, signal) => new PostPublisher(services, postDraftsOf(services), signal),
);

/** A post, or a check-in, by the id of its draft. */
export const publishing: SubmissionKind<number, PostPublicInfo> = {
  name: 'post',
  send: (services, id) => postPublisherOf(services).send(id),
  find: (services, id, since) => postPublisherOf(services).find(id, since),
  finish: (services, id, info) => postPublisherOf(services).finish(id, info),
  async tellLeft(services, id) {
    const drafts = postDraftsOf(services);
    const post = drafts.find(id);
    showToast(t(post && (await drafts.keep(post)) ? 'postKeptAsDraft' : 'phoneFull'));
  },
  tellUnmade(services, id) {
    // Without its draft it has been finished, and the app was ended a moment too early.
    if (postDraftsOf(services).find(id)) tellUnpublished('postKeptAsDraft');
  },
};

async function takeBack(services: Services, post: KeptPost): Promise<true> {
  const publisher = postPublisherOf(services);
  await untilReachable(0);
  await publisher.takeBack(post);
  return true;
}

/** A draft was thrown away of which nobody knows whether it is there. */
export const discarding: SubmissionKind<KeptPost, true> = {
  name: 'discarded_post',
  send: takeBack,
  find: takeBack,
  // Its author has forgotten it.
  tellLeft() {},
};

/** It may be another one with the same words, which only its author knows. */
async function tellOfEarlier({ postId, type, content }: PostPublicInfo): Promise<void> {
  const texts = { title: t('postMayBeThere'), confirmText: t('viewDetails'), cancelText: t('later') };
  if (await showConfirmDialog({ ...texts, content })) await openPostPage(postId, type);
}

/** What can't be set any more once it is there. */
const lastingOf = ({ text, mentions, media, video, place, hiddenInMap, clubId }: KeptPost) =>
  JSON.stringify([text.trim(), mentions, media, video, chosenPlace({ place }), hiddenInMap, clubId]);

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

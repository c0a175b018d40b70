import type { MessageInitShape } from '@bufbuild/protobuf';
import { FeedPost } from '@/api/client/feed';
import type { PublishPostReqSchema } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import { ofSession } from '@/app/session/Session';
import { type TextKey, t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { uploadCompressed, uploadVideo } from '@/media/upload/uploadImage';
import { showToast } from '@/ui_kit/feedback/overlay';
import { type KeptPost, type PostDrafts, postDraftsOf } from './PostDrafts';
import { type MediaPiece, type PreparedMedia, piecesOf } from './PreparedMedia';
import { type JobProgress, publishProgress } from './publishProgress';

export interface PublishJob {
  post: KeptPost;
  media: readonly GalleryAsset[];
  prepared: PreparedMedia;
}

type Request = MessageInitShape<typeof PublishPostReqSchema>;

/** Sends posts while the user has long gone on. One that fails is a draft again, with all that has arrived of it. */
export class PostPublisher {
  private ended = false;

  constructor(
    private readonly services: Services,
    private readonly drafts: PostDrafts,
  ) {}

  end(): void {
    this.ended = true;
  }

  async publish(job: PublishJob): Promise<void> {
    const { post, prepared } = job;
    const pieces = piecesOf(post);
    const progress = publishProgress.begin(prepared.shareOf(pieces) === 1 ? 'upload' : 'prepare');
    this.drafts.startSending(post.id);
    try {
      await this.drafts.keep(post);
      const files = await this.prepare(pieces, prepared, progress);
      const addresses = await this.upload(post, files, progress);
      if (this.ended) return;
      progress.show('publish', 0);
      const reply = await FeedPost.publish(requestOf(job, addresses));
      // The refusal has been shown.
      if (!reply) return;
      await this.drafts.remove(post.id);
      prepared.stop();
      showToast(t('published'));
      await postStoreOf(this.services).addPublished(reply.postId, post.clubId);
    } catch (error) {
      if (this.ended) return;
      const reason = t(error instanceof Failure ? error.text : 'postKeptAsDraft');
      showToast(t('publishFailedBecause', { x: reason }));
      this.services.reportError(error);
    } finally {
      publishProgress.end(progress);
      this.drafts.stopSending(post.id);
    }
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
      throw new Failure('postFileUnreadable', error);
    } finally {
      clearInterval(timer);
    }
  }

  /** Gives the object paths by the paths on the phone. What has arrived stays known when a later file doesn't. */
  private async upload(
    post: KeptPost,
    files: ReadonlyMap<MediaPiece, Blob>,
    progress: JobProgress,
  ): Promise<Record<string, string>> {
    const total = [...files.values()].reduce((sum, { size }) => sum + size, 0);
    const arrived = { ...post.arrived };
    let before = 0;
    for (const [piece, file] of files) {
      const { path } = piece;
      const onProgress = (sent: number, all: number) =>
        progress.show('upload', (before + (file.size * sent) / all) / total);
      arrived[path] ??= await send(piece, file, onProgress);
      before += file.size;
      progress.show('upload', before / total);
      if (this.ended) break;
      await this.drafts.keep({ ...post, arrived });
    }
    return arrived;
  }
}

export const postPublisherOf = ofSession((services) => new PostPublisher(services, postDraftsOf(services)));

class Failure extends Error {
  constructor(
    readonly text: TextKey,
    cause: unknown,
  ) {
    super(text, { cause });
  }
}

/** The store may refuse a credential before its time: a second attempt comes with a new one. */
async function send(
  { kind }: MediaPiece,
  file: Blob,
  onProgress: (sent: number, total: number) => void,
): Promise<string> {
  const attempt = () =>
    kind === 'video' ? uploadVideo(file, onProgress) : uploadCompressed(file, kind, onProgress);
  try {
    return await attempt().catch(attempt);
  } catch (error) {
    throw new Failure('postNotUploaded', error);
  }
}

function requestOf({ post, media }: PublishJob, addresses: Record<string, string>): Request {
  const { text, video, place, mentions, visible, replyPerm, freeDownload, hiddenInMap, clubId } = post;
  const images = media.map(({ path, width, height }) => ({ url: addresses[path], width, height }));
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

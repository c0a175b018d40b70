import type { TextKey } from '@/app/texts/texts';
import { isTemporaryFailure, UploadRefusal } from '@/device/http';
import { uploadCompressed, uploadVideo } from '@/media/upload/uploadImage';
import { type MediaCompressor, type PostFile, pendingUploads } from './MediaCompressor';
import type { StoredPostDraft } from './PostDrafts';
import type { PostProgress } from './publishProgress';

/** A phone that switches networks aborts its uploads. Shortly after, they work again. */
const RETRY_DELAY_MS = 2000;

/** The files of a post couldn't be compressed or uploaded. `reason` is shown to the user. */
export class PostUploadError extends Error {
  constructor(
    readonly reason: TextKey,
    cause: unknown,
  ) {
    super(reason, { cause });
  }
}

interface UploadOptions {
  compressor: MediaCompressor;
  progress: PostProgress;
  signal: AbortSignal;
  /**
   * Called after each upload with the post that refers to it. Save the post, so that a retry continues there.
   */
  onUploaded: (post: StoredPostDraft) => Promise<unknown>;
}

/**
 * Compresses and uploads the files of a post, one after the other. Skips files that are already on the
 * server.
 */
export async function uploadPostFiles(post: StoredPostDraft, options: UploadOptions): Promise<void> {
  const { progress, signal, onUploaded } = options;
  const files = pendingUploads(post);
  const blobs = await compressFiles(files, options);
  const totalBytes = blobs.reduce((sum, { size }) => sum + size, 0);
  const arrived = { ...post.arrived };
  let uploadedBytes = 0;
  for (const [index, blob] of blobs.entries()) {
    const file = files[index]!;
    const onProgress = (sent: number, total: number) =>
      progress.update('upload', (uploadedBytes + (blob.size * sent) / total) / totalBytes);
    arrived[file.path] = await uploadWithRetry(file, blob, onProgress, signal);
    uploadedBytes += blob.size;
    progress.update('upload', uploadedBytes / totalBytes);
    signal.throwIfAborted();
    await onUploaded({ ...post, arrived: { ...arrived } });
  }
}

async function compressFiles(
  files: readonly PostFile[],
  { compressor, progress }: UploadOptions,
): Promise<Blob[]> {
  const timer = setInterval(() => progress.update('compress', compressor.progressOf(files)), 100);
  try {
    return await Promise.all(files.map(compressor.compress, compressor));
  } catch (error) {
    throw new PostUploadError(isTemporaryFailure(error) ? 'postNotUploaded' : 'postFileUnreadable', error);
  } finally {
    clearInterval(timer);
  }
}

/**
 * Retries once. The second attempt gets new credentials, because the storage may reject the cached ones
 * early.
 */
async function uploadWithRetry(
  { kind }: PostFile,
  blob: Blob,
  onProgress: (sent: number, total: number) => void,
  signal: AbortSignal,
): Promise<string> {
  const upload = async () => {
    signal.throwIfAborted();
    return kind === 'video'
      ? uploadVideo(blob, onProgress, signal)
      : uploadCompressed(blob, kind, onProgress, signal);
  };
  try {
    return await upload().catch(async (error) => {
      if (!(error instanceof UploadRefusal))
        await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
      return upload();
    });
  } catch (error) {
    throw new PostUploadError('postNotUploaded', error);
  }
}

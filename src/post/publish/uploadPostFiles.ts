import type { TextKey } from '@/app/texts/texts';
import { UploadRefusal } from '@/device/fileTransfers';
import { isTemporaryFailure } from '@/device/http';
import { uploadCompressed, uploadVideo } from '@/media/upload/uploadImage';
import type { MediaCompressor } from './MediaCompressor';
import type { PostDrafts, StoredPostDraft } from './PostDrafts';
import { type PostFile, pendingUploads } from './postFiles';
import type { PostProgress } from './publishProgress';

/** Phones abort uploads when they switch networks. Shortly afterwards, uploads work again. */
const RETRY_DELAY_MS = 2000;
/** How often the progress of the compression is shown. */
const PROGRESS_INTERVAL_MS = 100;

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
  drafts: PostDrafts;
  compressor: MediaCompressor;
  progress: PostProgress;
  signal: AbortSignal;
}

/**
 * Compresses the files of a draft and uploads them one after the other. Skips those that are already uploaded.
 * Resolves to the draft with the paths of the uploaded files.
 */
export async function uploadPostFiles(
  draft: StoredPostDraft,
  options: UploadOptions,
): Promise<StoredPostDraft> {
  const { drafts, progress, signal } = options;
  const files = pendingUploads(draft);
  const blobs = await compressFiles(files, options);
  const totalBytes = blobs.reduce((sum, { size }) => sum + size, 0);
  let uploaded = draft;
  let uploadedBytes = 0;
  for (const [index, blob] of blobs.entries()) {
    const { path, kind } = files[index]!;
    const onProgress = (sent: number, total: number) => {
      const bytesOfFile = (blob.size * sent) / total;
      progress.update('upload', (uploadedBytes + bytesOfFile) / totalBytes);
    };
    const uploadedPath = await uploadWithRetry(blob, kind, onProgress, signal);
    uploaded = { ...uploaded, arrived: { ...uploaded.arrived, [path]: uploadedPath } };
    uploadedBytes += blob.size;
    progress.update('upload', uploadedBytes / totalBytes);
    signal.throwIfAborted();
    // Save each upload, so that a retry skips it.
    await drafts.save(uploaded);
  }
  return uploaded;
}

async function compressFiles(
  files: readonly PostFile[],
  { compressor, progress }: UploadOptions,
): Promise<Blob[]> {
  const showProgress = () => progress.update('compress', compressor.progressOf(files));
  const timer = setInterval(showProgress, PROGRESS_INTERVAL_MS);
  try {
    return await Promise.all(files.map((file) => compressor.compress(file)));
  } catch (error) {
    throw new PostUploadError(isTemporaryFailure(error) ? 'postNotUploaded' : 'postFileUnreadable', error);
  } finally {
    clearInterval(timer);
  }
}

/** Uploads a file and retries once. Resolves to the path of the file on the server. */
async function uploadWithRetry(
  blob: Blob,
  kind: PostFile['kind'],
  onProgress: (sent: number, total: number) => void,
  signal: AbortSignal,
): Promise<string> {
  const upload = async () => {
    signal.throwIfAborted();
    return kind === 'video'
      ? uploadVideo(blob, { onProgress, signal })
      : uploadCompressed(blob, kind, { onProgress, signal });
  };
  const retry = async (error: unknown) => {
    signal.throwIfAborted();
    // The storage sometimes rejects credentials before they expire. The retry uses new credentials, so it
    // starts without a delay.
    const isRefused = error instanceof UploadRefusal;
    if (!isRefused) await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
    return upload();
  };
  try {
    return await upload().catch(retry);
  } catch (error) {
    throw new PostUploadError('postNotUploaded', error);
  }
}

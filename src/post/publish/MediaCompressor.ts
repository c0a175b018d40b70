import type { Services } from '@/app/services';
import type { LocalPath } from '@/device/files';
import { compressVideoToSize } from '@/device/videos/videos';
import { compressForUpload } from '@/media/upload/uploadImage';
import type { StoredPostDraft } from './PostDrafts';

/** A photo, a video or a video's cover that must be uploaded for a post. */
export interface PostFile {
  path: LocalPath;
  kind: 'post' | 'cover' | 'video';
}

interface Task {
  compressed: Promise<Blob>;
  /** From 0 to 1. */
  progress: number;
  abortController: AbortController;
}

const MAX_VIDEO_MEGABYTES = 8;

/** Compresses the files of a post while the user is still writing. */
export class MediaCompressor {
  private readonly tasks = new Map<LocalPath, Task>();

  constructor(private readonly services: Pick<Services, 'device'>) {}

  /** Starts compressing these files, and cancels all others. */
  compressOnly(files: readonly PostFile[]): void {
    const paths = new Set(files.map(({ path }) => path));
    for (const [path, { abortController }] of this.tasks) {
      if (paths.has(path)) continue;
      abortController.abort();
      this.tasks.delete(path);
    }
    // Ignore errors for now. If a file couldn't be compressed, publishing the post compresses it again and
    // reports the error.
    for (const file of files) void this.compress(file).catch(() => {});
  }

  /**
   * Resolves to the compressed file. Each file is compressed only once, but a failed compression is repeated.
   */
  compress(file: PostFile): Promise<Blob> {
    const { path } = file;
    const existing = this.tasks.get(path);
    if (existing) return existing.compressed;
    const abortController = new AbortController();
    const onProgress = (progress: number) => {
      task.progress = progress;
    };
    const compressed = this.readAndCompress(file, abortController.signal, onProgress);
    const task: Task = { compressed, progress: 0, abortController };
    this.tasks.set(path, task);
    const onFailure = () => {
      if (this.tasks.get(path) === task) this.tasks.delete(path);
    };
    compressed.then(() => onProgress(1), onFailure);
    return compressed;
  }

  /** The combined progress of the files, from 0 to 1. */
  progressOf(files: readonly PostFile[]): number {
    if (files.length === 0) return 1;
    const progresses = files.map(({ path }) => this.tasks.get(path)?.progress ?? 0);
    return progresses.reduce((sum, progress) => sum + progress) / files.length;
  }

  stop(): void {
    this.compressOnly([]);
  }

  private async readAndCompress(
    { path, kind }: PostFile,
    signal: AbortSignal,
    onProgress: (progress: number) => void,
  ): Promise<Blob> {
    const file = await this.services.device.files.find(path);
    signal.throwIfAborted();
    if (!file) throw new Error('The file is no longer on the phone');
    if (kind === 'video') return compressVideoToSize(file, MAX_VIDEO_MEGABYTES, { signal, onProgress });
    return compressForUpload(file, kind);
  }
}

/**
 * The files of a post in upload order. The small cover comes first, so that a problem is noticed before the
 * large video is uploaded.
 */
export function postFilesOf({ media, video }: Pick<StoredPostDraft, 'media' | 'video'>): PostFile[] {
  if (!video) return media.map((path) => ({ path, kind: 'post' }));
  return [
    { path: video.coverUrl, kind: 'cover' },
    { path: video.videoUrl, kind: 'video' },
  ];
}

export const pendingUploads = (post: StoredPostDraft): PostFile[] =>
  postFilesOf(post).filter(({ path }) => !post.arrived?.[path]);

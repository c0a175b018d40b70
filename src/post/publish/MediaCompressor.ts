import type { Services } from '@/app/services';
import type { LocalPath } from '@/device/files';
import { compressVideoToSize } from '@/device/videos/videos';
import { compressForUpload } from '@/media/upload/uploadImage';
import type { PostFile } from './postFiles';

const MAX_VIDEO_MEGABYTES = 8;

type RequiredServices = Pick<Services, 'device' | 'currentUser'>;

/** The compression of one file. It starts immediately. */
class Compression {
  readonly result: Promise<Blob>;
  /** From 0 to 1. */
  progress = 0;
  private readonly abortController = new AbortController();

  constructor(services: RequiredServices, file: PostFile) {
    this.result = this.run(services, file);
  }

  cancel(): void {
    this.abortController.abort();
  }

  private async run({ device, currentUser }: RequiredServices, { path, kind }: PostFile): Promise<Blob> {
    // Stop on logout. The phone compresses only one video at a time, so the next user's videos would have to
    // wait.
    const signal = AbortSignal.any([this.abortController.signal, currentUser.session.signal]);
    const file = await device.files.find(path);
    signal.throwIfAborted();
    if (!file) throw new Error('The file is no longer on the phone');
    const onProgress = (progress: number) => {
      this.progress = progress;
    };
    const compressed = await (kind === 'video'
      ? compressVideoToSize(file, MAX_VIDEO_MEGABYTES, { signal, onProgress })
      : compressForUpload(file, kind));
    this.progress = 1;
    return compressed;
  }
}

/** Compresses the files of a post while the user is still writing. */
export class MediaCompressor {
  private readonly compressions = new Map<LocalPath, Compression>();

  constructor(private readonly services: RequiredServices) {}

  /** Starts compressing these files, and cancels all others. */
  compressOnly(files: readonly PostFile[]): void {
    const paths = new Set(files.map(({ path }) => path));
    for (const [path, compression] of this.compressions) {
      if (paths.has(path)) continue;
      compression.cancel();
      this.compressions.delete(path);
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
    const existing = this.compressions.get(path);
    if (existing) return existing.result;
    const compression = new Compression(this.services, file);
    this.compressions.set(path, compression);
    compression.result.catch(() => {
      if (this.compressions.get(path) === compression) this.compressions.delete(path);
    });
    return compression.result;
  }

  /** The combined progress of the files, from 0 to 1. */
  progressOf(files: readonly PostFile[]): number {
    if (files.length === 0) return 1;
    const progresses = files.map(({ path }) => this.compressions.get(path)?.progress ?? 0);
    return progresses.reduce((sum, progress) => sum + progress) / files.length;
  }

  stop(): void {
    this.compressOnly([]);
  }
}

import type { Services } from '@/app/services';
import type { LocalPath } from '@/device/files';
import { compressVideoToSize } from '@/device/videos/videos';
import { compressForUpload } from '@/media/upload/uploadImage';
import type { StoredPostDraft } from './PostDrafts';

export type MediaKind = 'post' | 'cover' | 'video';

export interface MediaPiece {
  path: LocalPath;
  kind: MediaKind;
}

interface Compression {
  file: Promise<Blob>;
  /** From 0 to 1. */
  share: number;
  stop: AbortController;
}

/** The size limit for videos in posts and chats. */
const MAX_VIDEO_MEGABYTES = 8;

/** Compresses the files of a post while the user is still writing. */
export class MediaCompressor {
  private readonly tasks = new Map<string, Compression>();

  constructor(private readonly services: Pick<Services, 'device'>) {}

  /** Starts compressing these files, and cancels all others. */
  setPieces(pieces: readonly MediaPiece[]): void {
    const wanted = new Set(pieces.map(({ path }) => path as string));
    for (const [path, { stop }] of this.tasks) {
      if (wanted.has(path)) continue;
      stop.abort();
      this.tasks.delete(path);
    }
    for (const piece of pieces) void this.take(piece).catch(() => {});
  }

  /** Resolves to the compressed file. Tries again if compression has failed before. */
  take({ path, kind }: MediaPiece): Promise<Blob> {
    const known = this.tasks.get(path);
    if (known) return known.file;
    const stop = new AbortController();
    const compression: Compression = {
      file: this.prepare(path, kind, stop.signal, (share) => (compression.share = share)),
      share: 0,
      stop,
    };
    this.tasks.set(path, compression);
    compression.file.then(
      () => (compression.share = 1),
      () => this.tasks.get(path) === compression && this.tasks.delete(path),
    );
    return compression.file;
  }

  /** The progress of all these files together, from 0 to 1. */
  shareOf(pieces: readonly MediaPiece[]): number {
    if (pieces.length === 0) return 1;
    return pieces.reduce((sum, { path }) => sum + (this.tasks.get(path)?.share ?? 0), 0) / pieces.length;
  }

  stop(): void {
    this.setPieces([]);
  }

  private async prepare(
    path: LocalPath,
    kind: MediaKind,
    signal: AbortSignal,
    onProgress: (share: number) => void,
  ): Promise<Blob> {
    const file = await this.services.device.files.find(path);
    signal.throwIfAborted();
    if (!file) throw new Error('The file has left the phone');
    if (kind === 'video') return compressVideoToSize(file, MAX_VIDEO_MEGABYTES, { signal, onProgress });
    return compressForUpload(file, kind);
  }
}

/** The files of a post in upload order. The cover comes first: if it fails, no time is lost on the large video. */
export function piecesOf({ media, video }: Pick<StoredPostDraft, 'media' | 'video'>): MediaPiece[] {
  if (!video) return media.map((path) => ({ path, kind: 'post' }));
  return [
    { path: video.coverUrl, kind: 'cover' },
    { path: video.videoUrl, kind: 'video' },
  ] as MediaPiece[];
}

/** The files that still have to be uploaded. */
export const pendingUploads = (post: StoredPostDraft): MediaPiece[] =>
  piecesOf(post).filter(({ path }) => !post.arrived?.[path]);

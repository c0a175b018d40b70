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

interface Work {
  file: Promise<Blob>;
  /** From 0 to 1. */
  share: number;
  stop: AbortController;
}

/** What posts and chats take, in megabytes. */
const MAX_VIDEO_MEGABYTES = 8;

/** The files of a post as they are sent. They are made smaller while the user still writes. */
export class MediaCompressor {
  private readonly works = new Map<string, Work>();

  constructor(private readonly services: Pick<Services, 'device'>) {}

  /** Begins with what has been chosen, and gives up what no longer is. */
  setPieces(pieces: readonly MediaPiece[]): void {
    const wanted = new Set(pieces.map(({ path }) => path as string));
    for (const [path, { stop }] of this.works) {
      if (wanted.has(path)) continue;
      stop.abort();
      this.works.delete(path);
    }
    for (const piece of pieces) void this.take(piece).catch(() => {});
  }

  /** The file, as soon as it is ready. What has failed is tried once more. */
  take({ path, kind }: MediaPiece): Promise<Blob> {
    const known = this.works.get(path);
    if (known) return known.file;
    const stop = new AbortController();
    const work: Work = {
      file: this.prepare(path, kind, stop.signal, (share) => (work.share = share)),
      share: 0,
      stop,
    };
    this.works.set(path, work);
    work.file.then(
      () => (work.share = 1),
      () => this.works.get(path) === work && this.works.delete(path),
    );
    return work.file;
  }

  /** How much of the work is done, from 0 to 1. */
  shareOf(pieces: readonly MediaPiece[]): number {
    if (pieces.length === 0) return 1;
    return pieces.reduce((sum, { path }) => sum + (this.works.get(path)?.share ?? 0), 0) / pieces.length;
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

/** What of a post is sent as a file: a cover goes first, for without it a video has been sent in vain. */
export function piecesOf({ media, video }: Pick<StoredPostDraft, 'media' | 'video'>): MediaPiece[] {
  if (!video) return media.map((path) => ({ path, kind: 'post' }));
  return [
    { path: video.coverUrl, kind: 'cover' },
    { path: video.videoUrl, kind: 'video' },
  ] as MediaPiece[];
}

/** What of it the server doesn't have yet: no other piece is made smaller or sent. */
export const pendingUploads = (post: StoredPostDraft): MediaPiece[] =>
  piecesOf(post).filter(({ path }) => !post.arrived?.[path]);

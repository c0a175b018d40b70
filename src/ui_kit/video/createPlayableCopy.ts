import { bytesToHex } from '@noble/hashes/utils.js';
import type { MediaCache } from '@/device/mediaCache';
import { mediaType } from '@/device/mediaFile';
import { inspectVideo } from '@/device/pictures/inspectVideo';
import { convertVideo } from '@/device/videos/videos';

/** The video can't be converted, so a retry would fail again. */
export class UnknownFormatError extends Error {}

interface CopyOptions {
  /**
   * Whether the browser may have rejected the video because of the connection. If so, the downloaded file is
   * only converted if it can't be played either.
   */
  mayBePlayable: boolean;
}

/** Downloads a video that the browser couldn't play, and converts it to a format that all browsers play. */
export async function createPlayableCopy(
  cache: MediaCache,
  src: string,
  { mayBePlayable }: CopyOptions,
): Promise<Blob> {
  const response = await fetch(src);
  const file = await response.blob();
  const type = await mediaType(file);
  if (!response.ok || !type?.startsWith('video/')) throw new Error('There is no video to convert');
  if (mayBePlayable && (await isPlayable(file))) return file;
  // The URL changes, so the copy is cached by the content of the file.
  const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', await file.arrayBuffer()));
  const copy = await cache.findOrCreate(`playable_${bytesToHex(hash)}`, () => convertVideo(file));
  // The cache also keeps the empty result for a video in an unknown format, so that it isn't converted again.
  if (copy.size === 0) throw new UnknownFormatError('The video is in no known format');
  return copy;
}

const isPlayable = (file: Blob) =>
  inspectVideo(file).then(
    () => true,
    () => false,
  );

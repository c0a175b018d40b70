import { bytesToHex } from '@noble/hashes/utils.js';
import { useEffect, useState } from 'react';
import { useServices } from '@/app/services';
import { onceOnline } from '@/device/connectivity';
import type { MediaCache } from '@/device/mediaCache';
import { createMediaUrl, mediaType } from '@/device/mediaFile';
import { inspectVideo } from '@/device/pictures/inspectVideo';
import { convertVideo } from '@/device/videos/videos';
import { loadForView } from '../images/loadForView';

/** A video that the browser couldn't play. */
interface RejectedVideo {
  src: string;
  /**
   * Whether the video may have failed because of the connection. If so, try the downloaded file before
   * converting it.
   */
  mayBePlayable: boolean;
}

/** The result of converting a rejected video. */
interface Conversion {
  /** The URL of the rejected video. */
  src: string;
  /** Undefined if the video couldn't be converted. */
  copySrc: string | undefined;
}

/** These phones claim to support some video formats that they can't display. */
const UNRELIABLE_DEVICES = /v2334a|pd2334/i;

/**
 * Returns the URL to play: `src`, or a converted copy if the browser rejects
 * the video's format. The URL is undefined during the conversion. If the
 * conversion fails, it is `src` again, so that the player shows the error.
 *
 * Call `convertIfRejected` when the video fails and when its size
 * is known. It returns true if a copy will replace the video.
 */
export function usePlayable(src: string) {
  const { device, store, reportError } = useServices();
  const isUnreliable = UNRELIABLE_DEVICES.test(store.getString('device_model'));
  const [rejected, setRejected] = useState<RejectedVideo>();
  const [conversion, setConversion] = useState<Conversion>();
  const isRejected = isUnreliable || rejected?.src === src;
  const mayBePlayable = !isUnreliable && rejected?.mayBePlayable === true;

  useEffect(() => {
    if (!isRejected) return;
    return loadForView({
      open() {
        const copy = createPlayableCopy(device.mediaCache, { src, mayBePlayable }).then(createMediaUrl);
        copy.catch(reportError);
        const revoke = () => copy.then(({ url }) => URL.revokeObjectURL(url)).catch(() => {});
        return { loaded: copy.then(({ url }) => url), release: revoke };
      },
      onLoaded: (copySrc) => setConversion({ src, copySrc }),
      onError(error, retry) {
        setConversion({ src, copySrc: undefined });
        // Retry when the phone is online, because the converter's code may have failed to download.
        return error instanceof UnknownFormatError ? undefined : onceOnline(retry);
      },
    });
  }, [src, isRejected, mayBePlayable, device, reportError]);

  const finished = conversion?.src === src ? conversion : undefined;
  const isConverting = isRejected && !finished;
  return {
    src: isConverting ? undefined : (finished?.copySrc ?? src),
    convertIfRejected(player: HTMLVideoElement): boolean {
      if (isRejected || !isFormatRejected(player)) return false;
      // Browsers also report this error if the connection breaks before the first byte.
      const isNotSupported = player.error?.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED;
      setRejected({ src, mayBePlayable: isNotSupported });
      return true;
    },
  };
}

function isFormatRejected({ error, videoWidth }: HTMLVideoElement): boolean {
  // If a browser can't decode the video track, it plays only the audio track and reports no error.
  if (!error) return videoWidth === 0;
  return error.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED || error.code === MediaError.MEDIA_ERR_DECODE;
}

/** The video can't be converted, so a retry would fail again. */
class UnknownFormatError extends Error {}

async function createPlayableCopy(cache: MediaCache, { src, mayBePlayable }: RejectedVideo): Promise<Blob> {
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

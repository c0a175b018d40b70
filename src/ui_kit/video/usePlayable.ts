import { bytesToHex } from '@noble/hashes/utils.js';
import { useEffect, useState } from 'react';
import { useServices } from '@/app/services';
import { onceOnline } from '@/device/connectivity';
import type { MediaCache } from '@/device/mediaCache';
import { mediaAddress, mediaType } from '@/device/mediaFile';
import { inspectVideo } from '@/device/pictures/inspectVideo';
import { convertVideo } from '@/device/videos/videos';

/** A video that the browser couldn't play. */
interface Rejected {
  address: string;
  /** The format may be fine, so try the downloaded file before converting it. */
  mayBePlayable: boolean;
}

/** These phones claim to play formats that they then don't show. */
const UNRELIABLE_DEVICES = /v2334a|pd2334/i;

/**
 * Returns the address to play: that of the video itself or, once the browser has rejected its format, of a converted
 * copy. Pass the player to `convertIfRejected` when it fails and when it has loaded the video's size. That returns
 * true if a copy will replace the video.
 */
export function usePlayable(address: string) {
  const { device, store, reportError } = useServices();
  const isUnreliable = UNRELIABLE_DEVICES.test(store.getString('device_model'));
  const [rejected, setRejected] = useState({ address: isUnreliable ? address : '', mayBePlayable: false });
  const [copy, setCopy] = useState<{ of: string; address?: string }>();

  useEffect(() => {
    if (rejected.address !== address) return;
    let isCancelled = false;
    let stopWaiting = () => {};
    const copying = createPlayableCopy(device.mediaCache, rejected).then(mediaAddress);
    copying.then(
      (created) => setCopy({ of: address, address: created.address }),
      (error) => {
        setCopy({ of: address });
        reportError(error);
        // The converter's code has to be downloaded, which may have failed because the phone went offline.
        if (!isCancelled && !(error instanceof UnknownFormatError))
          stopWaiting = onceOnline(() => setRejected({ ...rejected }));
      },
    );
    return () => {
      isCancelled = true;
      stopWaiting();
      copying.then(
        (created) => URL.revokeObjectURL(created.address),
        () => {},
      );
    };
  }, [address, rejected, device, reportError]);

  const ownCopy = copy?.of === address ? copy : undefined;
  const isConverting = rejected.address === address && !ownCopy;
  return {
    address: isConverting ? undefined : (ownCopy?.address ?? address),
    convertIfRejected(player: HTMLVideoElement): boolean {
      if (rejected.address === address || !isFormatRejected(player)) return false;
      // Browsers report this error also if the connection breaks before the first byte.
      const mayBePlayable = player.error?.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED;
      setRejected({ address, mayBePlayable });
      return true;
    },
  };
}

function isFormatRejected({ error, videoWidth }: HTMLVideoElement): boolean {
  // If a browser can't decode the pictures, it plays only the sound and reports no error.
  if (!error) return videoWidth === 0;
  return error.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED || error.code === MediaError.MEDIA_ERR_DECODE;
}

/** The video can't be converted, so there is no point in a retry. */
class UnknownFormatError extends Error {}

async function createPlayableCopy(cache: MediaCache, { address, mayBePlayable }: Rejected): Promise<Blob> {
  const response = await fetch(address);
  const file = await response.blob();
  if (!response.ok || !(await mediaType(file))?.startsWith('video/'))
    throw new Error('There is no video to convert');
  if (mayBePlayable && (await isPlayable(file))) return file;
  const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', await file.arrayBuffer()));
  const copy = await cache.findOrCreate(`playable_${bytesToHex(hash)}`, () => convertVideo(file));
  if (copy.size === 0) throw new UnknownFormatError('The video is in no known format');
  return copy;
}

const isPlayable = (file: Blob) =>
  inspectVideo(file).then(
    () => true,
    () => false,
  );

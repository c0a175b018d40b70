import { bytesToHex } from '@noble/hashes/utils.js';
import { useEffect, useState } from 'react';
import { useServices } from '@/app/services';
import { onceOnline } from '@/device/connectivity';
import type { MediaCache } from '@/device/mediaCache';
import { mediaAddress, mediaType } from '@/device/mediaFile';
import { inspectVideo } from '@/device/pictures/inspectVideo';
import { convertVideo } from '@/device/videos/videos';

interface Refused {
  address: string;
  /** As soon as the whole file is there. */
  mayPlay: boolean;
}

/** These phones report that they play what they then don't show. */
const UNRELIABLE = /v2334a|pd2334/i;

/**
 * What a player takes: the video itself, or a copy in another format once the browser has refused it. `rescue` looks
 * at a player that failed or has read how large its video is, and answers whether a copy takes its place.
 */
export function usePlayable(address: string) {
  const { device, store, reportError } = useServices();
  const isUnreliable = UNRELIABLE.test(store.getString('device_model'));
  const [refused, setRefused] = useState({ address: isUnreliable ? address : '', mayPlay: false });
  const [copy, setCopy] = useState<{ of: string; address?: string }>();

  useEffect(() => {
    if (refused.address !== address) return;
    let isCancelled = false;
    let stopWaiting = () => {};
    const making = makeCopy(device.mediaCache, refused).then(mediaAddress);
    making.then(
      (made) => setCopy({ of: address, address: made.address }),
      (error) => {
        setCopy({ of: address });
        reportError(error);
        // What converts it is large, and the line may have broken off meanwhile.
        if (!isCancelled && !(error instanceof Unplayable))
          stopWaiting = onceOnline(() => setRefused({ ...refused }));
      },
    );
    return () => {
      isCancelled = true;
      stopWaiting();
      making.then(
        (made) => URL.revokeObjectURL(made.address),
        () => {},
      );
    };
  }, [address, refused, device, reportError]);

  const made = copy?.of === address ? copy : undefined;
  return {
    address: refused.address === address && !made ? undefined : (made?.address ?? address),
    rescue(player: HTMLVideoElement): boolean {
      if (refused.address === address || !isFormatUnknown(player)) return false;
      // So browsers also call a line that broke before the first byte.
      setRefused({ address, mayPlay: player.error?.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED });
      return true;
    },
  };
}

/** Of a video whose pictures they can't read, browsers play the sound and find nothing wrong. */
function isFormatUnknown({ error, videoWidth }: HTMLVideoElement): boolean {
  if (!error) return videoWidth === 0;
  return error.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED || error.code === MediaError.MEDIA_ERR_DECODE;
}

/** Another attempt would end alike. */
class Unplayable extends Error {}

async function makeCopy(cache: MediaCache, { address, mayPlay }: Refused): Promise<Blob> {
  const answer = await fetch(address);
  const file = await answer.blob();
  if (!answer.ok || !(await mediaType(file))?.startsWith('video/'))
    throw new Error('There is no video to convert');
  const plays = () =>
    inspectVideo(file).then(
      () => true,
      () => false,
    );
  if (mayPlay && (await plays())) return file;
  const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', await file.arrayBuffer()));
  const copy = await cache.findOrMake(`playable_${bytesToHex(hash)}`, () => convertVideo(file));
  if (copy.size === 0) throw new Unplayable('The video is in no known format');
  return copy;
}

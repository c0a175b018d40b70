import { ConnectError } from '@connectrpc/connect';
import { useEffect, useState } from 'react';
import { retryOnReconnect } from '@/api/client/untilReachable';
import { useServices } from '@/app/services';
import { imageCacheKeyFromUrl } from '../images/imageCacheKeyFromUrl';

interface Video {
  /** The address for a `video` element. Undefined while it is loading. */
  address?: string;
  failed?: boolean;
}

/**
 * Returns a playable address for a video. `reference` is a path on the phone, a web address, or a path in the object
 * store. If the video isn't on the phone or in the cache, it is streamed from `origin`.
 */
export function useVideo(reference: string | undefined, origin = reference): Video {
  const { device, openMedia, streamMedia } = useServices();
  const [shown, setShown] = useState<{ reference?: string; video: Video }>({ video: {} });
  useEffect(() => {
    if (!reference) return;
    let isCancelled = false;
    let release: () => void;
    const show = (video: Video) => !isCancelled && setShown({ reference, video });
    const fail = (error: unknown) => {
      show({ failed: true });
      if (!isCancelled && error instanceof ConnectError) release = retryOnReconnect(open);
    };
    const open = () => {
      const cached = device.objectUrls.show(imageCacheKeyFromUrl(reference) ?? reference, () =>
        openMedia(reference, true),
      );
      release = cached.release;
      cached.loaded.catch(() => streamMedia(origin!)).then((address) => show({ address }), fail);
    };
    open();
    return () => {
      isCancelled = true;
      release();
    };
  }, [reference, origin, device, openMedia, streamMedia]);
  return shown.reference === reference ? shown.video : {};
}

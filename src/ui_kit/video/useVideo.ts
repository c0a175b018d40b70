import { ConnectError } from '@connectrpc/connect';
import { useEffect, useState } from 'react';
import { retryOnReconnect } from '@/api/client/untilReachable';
import { useServices } from '@/app/services';
import { imageCacheKeyFromUrl } from '../images/imageCacheKeyFromUrl';

interface Video {
  /** What a `video` can play, as soon as it is known. */
  address?: string;
  failed?: boolean;
}

/**
 * A video by its path on the phone, its web address, or its object path. What the phone has not kept plays while it
 * loads; a file that has left the phone comes from `origin`.
 */
export function useVideo(reference: string | undefined, origin = reference): Video {
  const { device, openMedia, streamMedia } = useServices();
  const [shown, setShown] = useState<{ reference?: string; video: Video }>({ video: {} });
  useEffect(() => {
    if (!reference) return;
    let isCancelled = false;
    let leave: () => void;
    const show = (video: Video) => !isCancelled && setShown({ reference, video });
    const fail = (error: unknown) => {
      show({ failed: true });
      if (!isCancelled && error instanceof ConnectError) leave = retryOnReconnect(open);
    };
    const open = () => {
      const kept = device.objectUrls.show(imageCacheKeyFromUrl(reference) ?? reference, () =>
        openMedia(reference, true),
      );
      leave = kept.release;
      kept.loaded.catch(() => streamMedia(origin!)).then((address) => show({ address }), fail);
    };
    open();
    return () => {
      isCancelled = true;
      leave();
    };
  }, [reference, origin, device, openMedia, streamMedia]);
  return shown.reference === reference ? shown.video : {};
}

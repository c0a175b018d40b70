import { ConnectError } from '@connectrpc/connect';
import { useLayoutEffect, useState } from 'react';
import { retryOnReconnect } from '@/api/client/untilReachable';
import { useServices } from '@/app/services';
import { isTemporaryFailure } from '@/device/http';
import { lightenImage } from '@/device/pictures/pictures';
import { imageCacheKeyFromUrl } from './imageCacheKeyFromUrl';

export interface Picture {
  /** The address for an `img` element. Undefined while the picture is loading. */
  address?: string;
  /** Another view already shows the picture, so that it appears at once. */
  ready?: boolean;
  failed?: boolean;
}

/**
 * Loads a picture. `url` is a path on the phone, a web address, or a path in the object store. If the file no longer
 * exists on the phone, it is loaded from `origin`.
 */
export function usePicture(url: string | undefined, origin?: string, fromCacheOnly?: boolean): Picture {
  const { device, openMedia } = useServices();
  const [loaded, setLoaded] = useState<{ url?: string; picture: Picture }>({ picture: {} });
  const key = url && imageCacheKeyFromUrl(url);
  // Available during the first render, so that a list of avatars doesn't have to render twice.
  const sharedAddress = key ? device.objectUrls.addressOf(key) : undefined;
  useLayoutEffect(() => {
    if (!key) return;
    let isCancelled = false;
    /** Releases the picture, or stops waiting for the network. */
    let release: () => void;
    const show = (picture: Picture) => !isCancelled && setLoaded({ url, picture });
    const open = async (reference: string) => {
      const file = await openMedia(reference, fromCacheOnly);
      return lightenImage(file).catch(() => file);
    };
    const load = () => {
      const media = device.objectUrls.show(key, () =>
        origin ? open(url).catch(() => open(origin)) : open(url),
      );
      release = media.release;
      return media;
    };
    const showWhenLoaded = (media: ReturnType<typeof load>) => {
      media.loaded.then((address) => show({ address }), onError);
    };
    const onError = (error: unknown) => {
      show({ failed: true });
      // Other errors, such as a missing file, would occur again.
      const canRetry = isTemporaryFailure(error) || error instanceof ConnectError;
      if (!isCancelled && canRetry) release = retryOnReconnect(() => showWhenLoaded(load()));
    };
    const media = load();
    if (!media.address) showWhenLoaded(media);
    return () => {
      isCancelled = true;
      release();
    };
  }, [url, key, origin, fromCacheOnly, device, openMedia]);
  if (loaded.url === url) return loaded.picture;
  return sharedAddress ? { address: sharedAddress, ready: true } : {};
}

import { ConnectError } from '@connectrpc/connect';
import { useLayoutEffect, useState } from 'react';
import { retryOnReconnect } from '@/api/client/untilReachable';
import { useServices } from '@/app/services';
import { isTemporaryFailure } from '@/device/http';
import { lightenImage } from '@/device/pictures/pictures';
import { imageCacheKeyFromUrl } from './imageCacheKeyFromUrl';

export interface Picture {
  /** What an `img` can draw, as soon as it is known. */
  address?: string;
  /** Another view shows it already: it need not fade in. */
  ready?: boolean;
  failed?: boolean;
}

/**
 * A picture by its path on the phone, its web address, or the object path that its upload gave. What has left the
 * phone comes from `origin`.
 */
export function usePicture(url: string | undefined, origin?: string, fromCacheOnly?: boolean): Picture {
  const { device, openMedia } = useServices();
  const [shown, setShown] = useState<{ url?: string; picture: Picture }>({ picture: {} });
  const key = url && imageCacheKeyFromUrl(url);
  // Known at the first drawing: a list of faces would else be drawn twice.
  const known = key ? device.objectUrls.addressOf(key) : undefined;
  useLayoutEffect(() => {
    if (!key) return;
    let left = false;
    let leave: () => void;
    const show = (picture: Picture) => !left && setShown({ url, picture });
    const open = async (reference: string) => {
      const file = await openMedia(reference, fromCacheOnly);
      return lightenImage(file).catch(() => file);
    };
    const load = () => {
      const media = device.objectUrls.show(key, () =>
        origin ? open(url).catch(() => open(origin)) : open(url),
      );
      leave = media.release;
      return media;
    };
    const follow = ({ loaded }: ReturnType<typeof load>) => {
      loaded.then((address) => show({ address }), fail);
    };
    const fail = (error: unknown) => {
      show({ failed: true });
      // What was refused, or is no picture, doesn't come with the line.
      if (!left && (isTemporaryFailure(error) || error instanceof ConnectError))
        leave = retryOnReconnect(() => follow(load()));
    };
    const media = load();
    if (!media.address) follow(media);
    return () => {
      left = true;
      leave();
    };
  }, [url, key, origin, fromCacheOnly, device, openMedia]);
  if (shown.url === url) return shown.picture;
  return known ? { address: known, ready: true } : {};
}

import { useLayoutEffect, useState } from 'react';
import { useServices } from '@/app/services';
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
export function usePicture(url: string | undefined, origin?: string): Picture {
  const { device, openMedia } = useServices();
  const [shown, setShown] = useState<{ url?: string; picture: Picture }>({ picture: {} });
  useLayoutEffect(() => {
    const key = url && imageCacheKeyFromUrl(url);
    if (!key) return;
    const media = device.mediaAddresses.show(key, () =>
      origin ? openMedia(url).catch(() => openMedia(origin)) : openMedia(url),
    );
    let left = false;
    const show = (picture: Picture) => !left && setShown({ url, picture });
    if (media.address) show({ address: media.address, ready: true });
    else
      media.loaded.then(
        (address) => show({ address }),
        () => show({ failed: true }),
      );
    return () => {
      left = true;
      media.release();
    };
  }, [url, origin, device, openMedia]);
  return shown.url === url ? shown.picture : {};
}

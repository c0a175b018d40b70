import { useLayoutEffect, useState } from 'react';
import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import { useServices } from '@/app/services';
import { isTemporaryFailure } from '@/device/http';
import { shrinkLargeImage } from '@/device/pictures/pictures';
import { imageCacheKeyFromUrl } from './imageCacheKeyFromUrl';
import { loadForView } from './loadForView';

export interface Picture {
  /** The URL for an `img` element. Undefined while the picture is loading. */
  src?: string;
  /** Whether another view has already loaded the picture, so that it needs no placeholder. */
  isPreloaded?: boolean;
  hasFailed?: boolean;
}

interface PictureOptions {
  /** The picture's location on the server, used if `url` is a file that was deleted from the phone. */
  webReference?: string;
  /** Doesn't download the picture. Sets `hasFailed` if the phone has no copy. */
  fromCacheOnly?: boolean;
}

/** Loads a picture. `url` is a URL, the path of a file on the phone, or the object key of an upload. */
export function usePicture(
  url: string | undefined,
  { webReference, fromCacheOnly = false }: PictureOptions = {},
): Picture {
  const { device, openMedia } = useServices();
  const [loaded, setLoaded] = useState<{ url?: string; picture: Picture }>({ picture: {} });
  const key = url && imageCacheKeyFromUrl(url);
  // If the picture is already loaded, show it in the first render, so that lists render only once.
  const preloadedSrc = key ? device.objectUrls.urlOf(key) : undefined;

  useLayoutEffect(() => {
    if (!key) return;
    const alreadyShownSrc = device.objectUrls.urlOf(key);
    const open = async (source: string) => {
      const file = await openMedia(source, { fromCacheOnly });
      return shrinkLargeImage(file).catch(() => file);
    };
    const openWithFallback = () => (webReference ? open(url).catch(() => open(webReference)) : open(url));
    return loadForView({
      open: () => device.objectUrls.show(key, openWithFallback),
      onLoaded(src) {
        setLoaded((last) => {
          // `last` can be outdated: the picture may have failed here and then loaded on another page.
          const shownSrc = last.url === url ? last.picture.src : alreadyShownSrc;
          return src === shownSrc ? last : { url, picture: { src } };
        });
      },
      onError(error, retry) {
        setLoaded({ url, picture: { hasFailed: true } });
        // Retry only connection problems. Other errors, such as a missing file, would occur again.
        return isTemporaryFailure(error) ? retryOnReconnect(retry) : undefined;
      },
    });
  }, [url, key, webReference, fromCacheOnly, device, openMedia]);

  if (loaded.url === url) return loaded.picture;
  return preloadedSrc ? { src: preloadedSrc, isPreloaded: true } : {};
}

import { ConnectError } from '@connectrpc/connect';
import { useEffect, useState } from 'react';
import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import { useServices } from '@/app/services';
import { imageCacheKeyFromUrl } from '../images/imageCacheKeyFromUrl';
import { loadForView } from '../images/loadForView';

interface Video {
  /** The URL for the `video` element. Undefined while the video is being opened. */
  src?: string;
  hasFailed?: boolean;
}

/**
 * Loads a video. `url` is a URL, the path of a file on the phone, or the object key of an upload. If the
 * phone has no copy of the video, the video is streamed from `webReference`.
 */
export function useVideo(url: string | undefined, webReference = url): Video {
  const { device, openMedia, streamMedia } = useServices();
  const [opened, setOpened] = useState<{ url?: string; video: Video }>({ video: {} });

  useEffect(() => {
    if (!url) return;
    const key = imageCacheKeyFromUrl(url) ?? url;
    return loadForView({
      open() {
        const cached = device.objectUrls.show(key, () => openMedia(url, { fromCacheOnly: true }));
        const loaded = cached.loaded.catch(() => streamMedia(webReference!));
        return { loaded, release: cached.release };
      },
      onLoaded: (src) => setOpened({ url, video: { src } }),
      onError(error, retry) {
        setOpened({ url, video: { hasFailed: true } });
        return error instanceof ConnectError ? retryOnReconnect(retry) : undefined;
      },
    });
  }, [url, webReference, device, openMedia, streamMedia]);

  return opened.url === url ? opened.video : {};
}

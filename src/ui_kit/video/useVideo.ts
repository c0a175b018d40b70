import { ConnectError } from '@connectrpc/connect';
import { useEffect, useState } from 'react';
import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import { useServices } from '@/app/services';
import { imageCacheKeyFromUrl } from '../images/imageCacheKeyFromUrl';

interface Video {
  /** For a `video` element. Undefined while the URL is being requested. */
  src?: string;
  hasFailed?: boolean;
}

/**
 * Loads a video. `url` is a path on the phone, a URL, or a path in the object store. If the video isn't on
 * the phone or in the cache, it is streamed from `origin`.
 */
export function useVideo(url: string | undefined, origin = url): Video {
  const { device, openMedia, streamMedia } = useServices();
  const [opened, setOpened] = useState<{ url?: string; video: Video }>({ video: {} });

  useEffect(() => {
    if (!url) return;
    let isCancelled = false;
    /** Releases the cached file, or stops waiting for the network. */
    let release: () => void;

    const show = (video: Video) => {
      if (!isCancelled) setOpened({ url, video });
    };
    const onError = (error: unknown) => {
      show({ hasFailed: true });
      if (!isCancelled && error instanceof ConnectError) release = retryOnReconnect(open);
    };
    const open = () => {
      const key = imageCacheKeyFromUrl(url) ?? url;
      const cached = device.objectUrls.show(key, () => openMedia(url, { fromCacheOnly: true }));
      release = cached.release;
      cached.loaded.catch(() => streamMedia(origin!)).then((src) => show({ src }), onError);
    };

    open();
    return () => {
      isCancelled = true;
      release();
    };
  }, [url, origin, device, openMedia, streamMedia]);

  return opened.url === url ? opened.video : {};
}

import { useLayoutEffect, useState } from 'react';
import { type Services, useServices } from '@/app/services';
import { isLocalPath, type LocalPath } from '@/device/files';
import { imageCacheKeyFromUrl } from './imageCacheKeyFromUrl';
import { buildReferer } from './referer';

export interface Picture {
  /** What an `img` can draw, as soon as it is known. */
  address?: string;
  /** Another view shows it already: it need not fade in. */
  ready?: boolean;
  failed?: boolean;
}

/** A picture on the phone, or one from the web, of which the phone may have a copy. */
export function usePicture(url: string | undefined): Picture {
  const { device, currentUser } = useServices();
  const [shown, setShown] = useState<{ url?: string; picture: Picture }>({ picture: {} });
  useLayoutEffect(() => {
    const key = url && (isLocalPath(url) ? url : imageCacheKeyFromUrl(url));
    if (!key) return;
    const media = device.mediaAddresses.show(key, () =>
      isLocalPath(url)
        ? openFile(device, url)
        : device.mediaCache.load(url, key, { referer: buildReferer(currentUser.userId) }),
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
  }, [url, device, currentUser]);
  return shown.url === url ? shown.picture : {};
}

async function openFile({ files }: Services['device'], path: LocalPath): Promise<Blob> {
  const file = await files.find(path);
  if (!file) throw new Error('The file has left the phone');
  return file;
}

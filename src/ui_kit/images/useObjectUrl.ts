import { useEffect, useState } from 'react';
import { createMediaUrl } from '@/device/mediaFile';

/**
 * Returns an object URL for a file in memory. While a new file is prepared, the previous URL stays valid.
 * `onError` is called if the file isn't a picture, video or sound.
 */
export function useObjectUrl(file: Blob | undefined, onError?: () => void): string | undefined {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    if (!file) return;
    let isCurrent = true;
    const creating = createMediaUrl(file);
    creating.then(
      (media) => {
        if (isCurrent) setUrl(media.url);
      },
      () => {
        if (!isCurrent) return;
        setUrl(undefined);
        onError?.();
      },
    );
    const revoke = async () => {
      const media = await creating.catch(() => undefined);
      // Keep the URL valid until the next image is on the screen.
      if (media) requestAnimationFrame(() => URL.revokeObjectURL(media.url));
    };
    return () => {
      isCurrent = false;
      void revoke();
    };
  }, [file, onError]);
  return url;
}

import { useEffect, useState } from 'react';
import { createMediaUrl } from '@/device/mediaFile';

/** Returns an object URL for a file in memory. While a new file is prepared, the previous URL stays valid. */
export function useObjectUrl(file: Blob | undefined): string | undefined {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    if (!file) return;
    const creating = createMediaUrl(file);
    creating.then(
      (media) => setUrl(media.url),
      () => setUrl(undefined),
    );
    const revoke = async () => {
      const media = await creating.catch(() => undefined);
      // Keep the URL valid until the next image is on the screen.
      if (media) requestAnimationFrame(() => URL.revokeObjectURL(media.url));
    };
    return () => void revoke();
  }, [file]);
  return url;
}

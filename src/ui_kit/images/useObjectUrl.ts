import { useEffect, useState } from 'react';
import { mediaAddress } from '@/device/mediaFile';

/** Returns an object URL for a file in memory. While a new file is prepared, the previous address stays valid. */
export function useObjectUrl(file: Blob | undefined): string | undefined {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    if (!file) return;
    const creating = mediaAddress(file);
    creating.then(
      (created) => setAddress(created.address),
      () => setAddress(undefined),
    );
    return () =>
      void creating.then(
        // Wait until the next image is on the screen.
        (created) => requestAnimationFrame(() => URL.revokeObjectURL(created.address)),
        () => {},
      );
  }, [file]);
  return address;
}

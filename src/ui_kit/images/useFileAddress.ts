import { useEffect, useState } from 'react';
import { mediaAddress } from '@/device/mediaFile';

/** An address for a file in memory, as long as the view shows it. The one before stays until the next is there. */
export function useFileAddress(file: Blob | undefined): string | undefined {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    if (!file) return;
    const making = mediaAddress(file);
    making.then(
      (made) => setAddress(made.address),
      () => setAddress(undefined),
    );
    return () =>
      void making.then(
        // The picture that takes its place has to be drawn first.
        (made) => requestAnimationFrame(() => URL.revokeObjectURL(made.address)),
        () => {},
      );
  }, [file]);
  return address;
}

import { useState } from 'react';
import { assetUrl } from '@/ui_kit/images/assets';
import { usePicture } from '@/ui_kit/images/usePicture';
import styles from './CoverPicture.module.css';

/**
 * The picture of a waterfall tile. It is simpler than `AppImage`, because scrolling renders dozens of tiles.
 */
export function CoverPicture({ url }: { url: string }) {
  const { address, ready, failed } = usePicture(url);
  const [isLoaded, setLoaded] = useState(false);
  const src = failed ? assetUrl('assets/source/image_broken.svg') : address;
  return (
    <img
      className={styles.picture}
      data-visible={ready || isLoaded}
      src={src}
      alt=""
      decoding="async"
      draggable={false}
      onLoad={() => setLoaded(true)}
    />
  );
}

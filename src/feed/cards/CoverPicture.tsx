import { useState } from 'react';
import { assetUrl } from '@/ui_kit/images/assets';
import { usePicture } from '@/ui_kit/images/usePicture';
import styles from './CoverPicture.module.css';

/** The picture of a tile. It is simpler than `AppImage`, because scrolling renders dozens of tiles. */
export function CoverPicture({ url }: { url: string }) {
  const { src, isPreloaded, hasFailed } = usePicture(url);
  const [isLoaded, setLoaded] = useState(false);

  return (
    <img
      className={styles.picture}
      data-visible={isPreloaded || isLoaded}
      src={hasFailed ? assetUrl('assets/source/image_broken.svg') : src}
      alt=""
      decoding="async"
      draggable={false}
      onLoad={() => setLoaded(true)}
    />
  );
}

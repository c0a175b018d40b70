import { useState } from 'react';
import { assetUrl } from '@/ui_kit/images/assets';
import { usePicture } from '@/ui_kit/images/usePicture';
import styles from './CoverPicture.module.css';

/** A tile's picture: a plain one on a plain ground, since tiles come by the dozen while a finger scrolls. */
export function CoverPicture({ url }: { url: string }) {
  const { address, ready, failed } = usePicture(url);
  const [drawn, setDrawn] = useState(false);
  const src = failed ? assetUrl('assets/source/image_broken.svg') : address;
  return (
    <img
      className={styles.picture}
      data-visible={ready || drawn}
      src={src}
      alt=""
      decoding="async"
      draggable={false}
      onLoad={() => setDrawn(true)}
    />
  );
}

import { useEffect, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { LoadingLogo } from '../feedback/LoadingLogo';
import { addLongPressListener } from '../gestures/addLongPressListener';
import { makeZoomable } from '../gestures/makeZoomable';
import { usePicture } from '../images/usePicture';
import styles from './slides.module.css';
import type { ViewerItem } from './Viewer';

interface PhotoSlideProps {
  item: ViewerItem;
  isShown: boolean;
  onTap?: () => void;
  onLongPress?: () => void;
}

/** A photo that the user can zoom. A small version is shown until the full-size one has loaded. */
export function PhotoSlide({ item, isShown, onTap, onLongPress }: PhotoSlideProps) {
  const { url, origin, fullSizeUrl = url, fromCacheOnly } = item;
  const box = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const small = usePicture(url, origin, fromCacheOnly);
  const large = usePicture(fullSizeUrl === url ? undefined : fullSizeUrl, origin, fromCacheOnly);
  const [loadedAddress, setLoadedAddress] = useState<string>();
  const hasFailed = small.failed && (fullSizeUrl === url || large.failed);
  useEffect(() => {
    if (!isShown) return;
    const disposeZoom = makeZoomable(box.current!, content.current!, { onTap });
    const removeLongPressListener = onLongPress && addLongPressListener(box.current!, onLongPress);
    return () => {
      disposeZoom();
      removeLongPressListener?.();
    };
  }, [isShown, onTap, onLongPress]);
  return (
    <div ref={box} className={styles.slide}>
      <div ref={content} className={styles.content}>
        {small.address && <img className={styles.picture} src={small.address} alt="" draggable={false} />}
        {large.address && (
          <img
            className={`${styles.picture} ${styles.fullSize}`}
            data-loaded={loadedAddress === large.address}
            src={large.address}
            alt=""
            decoding="async"
            draggable={false}
            onLoad={() => setLoadedAddress(large.address)}
          />
        )}
      </div>
      {!small.address && !loadedAddress && (
        <div className={styles.status}>{hasFailed ? t('imageLoadFailed') : <LoadingLogo size={30} />}</div>
      )}
    </div>
  );
}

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
  onHold?: () => void;
}

/** The small picture at once, and the full one over it as soon as it is there. */
export function PhotoSlide({ item, isShown, onTap, onHold }: PhotoSlideProps) {
  const { url, origin, full = url, fromCacheOnly } = item;
  const box = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const small = usePicture(url, origin, fromCacheOnly);
  const large = usePicture(full === url ? undefined : full, origin, fromCacheOnly);
  const [arrived, setArrived] = useState<string>();
  const hasFailed = small.failed && (full === url || large.failed);
  useEffect(() => {
    if (!isShown) return;
    const { current } = content;
    const stopZoom = makeZoomable(box.current!, current!, { onTap });
    const stopHolds = onHold && addLongPressListener(box.current!, onHold);
    return () => {
      stopZoom();
      stopHolds?.();
    };
  }, [isShown, onTap, onHold]);
  return (
    <div ref={box} className={styles.slide}>
      <div ref={content} className={styles.content}>
        {small.address && <img className={styles.picture} src={small.address} alt="" draggable={false} />}
        {large.address && (
          <img
            className={`${styles.picture} ${styles.full}`}
            data-arrived={arrived === large.address}
            src={large.address}
            alt=""
            decoding="async"
            draggable={false}
            onLoad={() => setArrived(large.address)}
          />
        )}
      </div>
      {!small.address && !arrived && (
        <div className={styles.middle}>{hasFailed ? t('imageLoadFailed') : <LoadingLogo size={30} />}</div>
      )}
    </div>
  );
}

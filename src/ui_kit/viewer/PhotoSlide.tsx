/*
 * Shows one picture of the viewer, with a status in its place while there is nothing to see. The
 * small and the full-size version load independently, and the full-size image is rendered after
 * the small one, which stays mounted. Once the full-size image reports that it has loaded, its
 * source is kept in state, which sets `data-loaded` for the styles. Zoom and long press work on
 * the elements directly, through refs.
 */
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
  const { url, fullSizeUrl = url } = item;
  // Without a `fullSizeUrl`, both URLs are equal, so the second `usePicture` gets undefined. It is
  // still called, because hooks must run in the same order on every render.
  const hasSmallVersion = fullSizeUrl !== url;
  const small = usePicture(url, item);
  const fullSize = usePicture(hasSmallVersion ? fullSizeUrl : undefined, item);
  const [loadedSrc, setLoadedSrc] = useState<string>();
  // If only the small version fails, the logo stays, because the full-size one may still load.
  const hasFailed = small.hasFailed && (!hasSmallVersion || fullSize.hasFailed);

  const slide = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Only the shown slide listens to gestures. A callback with a new identity runs the effect
    // again, which sets up the zoom anew.
    if (!isShown) return;
    const disposeZoom = makeZoomable(slide.current!, content.current!, { onTap });
    const removeLongPressListener = onLongPress && addLongPressListener(slide.current!, { onLongPress });
    return () => {
      disposeZoom();
      removeLongPressListener?.();
    };
  }, [isShown, onTap, onLongPress]);

  return (
    <div ref={slide} className={styles.slide}>
      <div ref={content} className={styles.content}>
        {small.src && <img className={styles.picture} src={small.src} alt="" draggable={false} />}
        {fullSize.src && (
          <img
            className={`${styles.picture} ${styles.fullSize}`}
            data-loaded={loadedSrc === fullSize.src}
            src={fullSize.src}
            alt=""
            decoding="async"
            draggable={false}
            onLoad={() => setLoadedSrc(fullSize.src)}
          />
        )}
      </div>
      {!small.src && !loadedSrc && (
        <div className={styles.status}>{hasFailed ? t('imageLoadFailed') : <LoadingLogo size={30} />}</div>
      )}
    </div>
  );
}

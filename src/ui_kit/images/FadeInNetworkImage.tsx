/*
 * Layers a full picture over its thumbnail inside a zoomable box. The full picture's load event
 * marks it as arrived, and the end of its transition marks it as covering, which takes the
 * thumbnail out.
 */
import { useEffect, useRef, useState } from 'react';
import { followZoom } from '../gestures/followZoom';
import styles from './FadeInNetworkImage.module.css';
import { usePicture } from './usePicture';

interface FadeInNetworkImageProps {
  thumbnail: string;
  full: string;
}

/** The viewers' picture: the small one at once, the full one faded in over it, to be enlarged with two fingers. */
export function FadeInNetworkImage({ thumbnail, full }: FadeInNetworkImageProps) {
  const box = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const small = usePicture(thumbnail);
  const large = usePicture(full);
  // Both states hold a URL instead of a boolean, so a new `full` counts as neither arrived nor
  // covered without a reset.
  const [arrived, setArrived] = useState<string>();
  const [covered, setCovered] = useState<string>();
  // Runs once, after mounting. Both divs are rendered unconditionally, so the refs are set by
  // then.
  useEffect(() => followZoom(box.current!, content.current!), []);
  return (
    <div ref={box} className={styles.view}>
      <div ref={content} className={styles.content}>
        {covered !== full && small.address && (
          <img className={styles.picture} src={small.address} alt="" draggable={false} />
        )}
        {large.address && (
          <img
            key={full}
            className={`${styles.picture} ${styles.full}`}
            data-arrived={arrived === full}
            src={large.address}
            alt=""
            draggable={false}
            onLoad={() => setArrived(full)}
            onTransitionEnd={() => setCovered(full)}
          />
        )}
      </div>
    </div>
  );
}

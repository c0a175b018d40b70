import { useState } from 'react';
import styles from './FadeInNetworkImage.module.css';
import { usePicture } from './usePicture';

export interface FadeInNetworkImageProps {
  thumbnail: string;
  full: string;
}

/** The viewers' picture: the small one at once, the full one faded in over it once it has arrived. */
export function FadeInNetworkImage({ thumbnail, full }: FadeInNetworkImageProps) {
  const small = usePicture(thumbnail);
  const large = usePicture(full);
  const [arrived, setArrived] = useState<string>();
  const [covered, setCovered] = useState<string>();
  return (
    <div className={styles.view}>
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
  );
}

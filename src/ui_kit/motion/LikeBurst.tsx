import { useEffect, useRef, useState } from 'react';
import { assetUrl } from '../images/assets';
import styles from './LikeBurst.module.css';

interface LikeBurstProps {
  /** Where the finger tapped, in pixels of the page. */
  x: number;
  y: number;
  onFinished: () => void;
}

/** At most a tenth of half a turn to either side. */
const tilt = () => `${(Math.random() - 0.5) * 36}deg`;

/** The heart that pops up above a finger, swells and fades. */
export function LikeBurst({ x, y, onFinished }: LikeBurstProps) {
  const [rotate] = useState(tilt);
  const finish = useRef(onFinished);
  // On a page that is covered meanwhile the animation would begin anew when it shows again.
  useEffect(() => finish.current, []);
  return (
    <span className={styles.place} style={{ left: x, top: y, rotate }} aria-hidden>
      <img
        className={styles.heart}
        src={assetUrl('assets/images/animate_like.svg')}
        alt=""
        onAnimationEnd={onFinished}
      />
    </span>
  );
}

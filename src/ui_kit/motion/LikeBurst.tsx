import { useEffect, useRef, useState } from 'react';
import { assetUrl } from '../images/assets';
import styles from './LikeBurst.module.css';

interface LikeBurstProps {
  /** The position of the tap, in pixels from the upper left corner of the nearest positioned element. */
  x: number;
  y: number;
  onFinished: () => void;
}

const randomTilt = () => `${(Math.random() - 0.5) * 36}deg`;

/** The animated heart that appears above the finger after a double tap. */
export function LikeBurst({ x, y, onFinished }: LikeBurstProps) {
  const [rotate] = useState(randomTilt);
  const finish = useRef(onFinished);
  // Remove the heart when another page opens. Otherwise, the animation would restart when the user returns.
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

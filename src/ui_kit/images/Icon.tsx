import { w } from '../layout/units';
import { heldIconUrl } from './assets';
import styles from './Icon.module.css';

interface IconProps {
  /** The picture's name, such as "assets/images/common_left.svg". */
  name: string;
  /** In design units; the height follows unless it is given. */
  width: number;
  height?: number;
  /** By default the colour of the text around it. */
  color?: string;
  className?: string;
}

/** A drawing in one colour: only its shape comes from the picture. */
export function Icon({ name, width, height = width, color, className = '' }: IconProps) {
  return (
    <span
      aria-hidden
      className={`${styles.icon} ${className}`}
      style={{
        width: w(width),
        height: w(height),
        backgroundColor: color,
        maskImage: `url("${heldIconUrl(name)}")`,
      }}
    />
  );
}

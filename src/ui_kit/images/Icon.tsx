import { w } from '../layout/units';
import { assetUrl, preloadIcons } from './assets';
import styles from './Icon.module.css';

interface IconProps {
  /** The name of the asset, such as "assets/images/common_left.svg". */
  name: string;
  /** In design units. By default, the height is the same. */
  width: number;
  height?: number;
  /** By default, it is the text colour. */
  color?: string;
  className?: string;
}

/** An icon in a single colour. Only the shape comes from the asset. */
export function Icon({ name, width, height = width, color, className = '' }: IconProps) {
  // Browsers don't retry a failed mask. Preloading the icon reloads it when the phone is back online.
  preloadIcons(name);
  return (
    <span
      aria-hidden
      className={`${styles.icon} ${className}`}
      style={{
        width: w(width),
        height: w(height),
        backgroundColor: color,
        maskImage: `url("${assetUrl(name)}")`,
      }}
    />
  );
}

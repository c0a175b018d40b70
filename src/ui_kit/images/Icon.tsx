import { w } from '../layout/units';
import { assetUrl, preloadIcons } from './assets';
import styles from './Icon.module.css';

interface IconProps {
  /** The name of the asset, such as "assets/images/common_left.svg". */
  name: string;
  /** In units of 1/375 of the screen width. By default, the height equals the width. */
  width: number;
  height?: number;
  /** The default is the text color. */
  color?: string;
  className?: string;
}

/** An icon in a single color. Only the shape comes from the asset. */
export function Icon({ name, width, height = width, color, className = '' }: IconProps) {
  // Browsers don't retry a mask image that failed to load. `preloadIcons` reloads the icon when the phone is
  // back online.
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

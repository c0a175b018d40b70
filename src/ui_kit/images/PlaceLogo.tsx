/*
 * Draws a place's logo as a rounded square, or a default icon in a box of the same size and
 * corners.
 */
import { isUnapproved } from '@/app/addresses';
import { r, w } from '../layout/units';
import { AppImage } from './AppImage';
import styles from './PlaceLogo.module.css';

interface PlaceLogoProps {
  url: string;
  size: number;
  /** The corner radius as a share of the size. With 0.5, the logo is round. */
  corner?: number;
}

export function PlaceLogo({ url, size, corner = 0.4 }: PlaceLogoProps) {
  // An empty URL also gets the default. With size 50 and corner 0.4, the radius is 20 and the
  // default icon 30 wide.
  if (url && !isUnapproved(url))
    return <AppImage source="network" path={url} width={size} radius={size * corner} />;
  const box = { width: w(size), height: w(size), borderRadius: r(size * corner) };
  return (
    <span className={styles.defaultLogo} style={box}>
      <AppImage source="asset" path="assets/images/icon_pub_15.svg" width={size * 0.6} />
    </span>
  );
}

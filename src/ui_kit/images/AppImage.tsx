import { type CSSProperties, useState } from 'react';
import { r, w } from '../layout/units';
import { SkeletonBox } from '../placeholders/SkeletonBox';
import styles from './AppImage.module.css';
import { assetUrl } from './assets';
import { Icon } from './Icon';
import { usePicture } from './pictures';

export interface AppImageProps {
  /** A picture of the app by its name, a downloaded one by its address, or a local file's address. */
  source: 'asset' | 'network' | 'file' | 'svg';
  path: string;
  /** In design units; without them the picture fills its box. */
  width?: number;
  height?: number;
  radius?: number;
  fit?: CSSProperties['objectFit'];
  /** Draws an asset's shape in one colour. */
  tint?: string;
  alt?: string;
  className?: string;
}

/** Any picture of the app: it takes its room at once, and fades in over a shimmer when it had to be fetched. */
export function AppImage(props: AppImageProps) {
  const { source, path, width, height, radius, fit = 'cover', tint, alt = '', className = '' } = props;
  if (tint && width && (source === 'asset' || source === 'svg'))
    return <Icon name={path} width={width} height={height} color={tint} className={className} />;
  const style = { width: width && w(width), height: height && w(height), borderRadius: radius && r(radius) };
  if (source === 'asset' || source === 'svg')
    return (
      <img
        className={`${styles.asset} ${className}`}
        src={assetUrl(path)}
        alt={alt}
        draggable={false}
        style={{ ...style, objectFit: fit }}
      />
    );
  return (
    <span className={`${styles.box} ${className}`} style={style}>
      <FetchedPicture path={path} fit={fit} alt={alt} network={source === 'network'} />
    </span>
  );
}

interface FetchedPictureProps {
  path: string;
  fit: CSSProperties['objectFit'];
  alt: string;
  network: boolean;
}

function FetchedPicture({ path, fit, alt, network }: FetchedPictureProps) {
  const wanted = network ? path.includes('http') : path !== '';
  const picture = usePicture(wanted ? path : undefined);
  const [drawn, setDrawn] = useState<string>();
  if (picture === 'failed')
    return <img className={styles.picture} src={assetUrl('assets/source/image_broken.png')} alt={alt} />;
  return (
    <>
      {drawn !== path && <SkeletonBox className={styles.picture} />}
      {picture && (
        <img
          className={`${styles.picture} ${styles.fetched}`}
          data-drawn={drawn === path}
          src={picture}
          alt={alt}
          draggable={false}
          style={{ objectFit: fit }}
          onLoad={() => setDrawn(path)}
        />
      )}
    </>
  );
}

import { type CSSProperties, useState } from 'react';
import { r, w } from '../layout/units';
import { SkeletonBox } from '../placeholders/SkeletonBox';
import styles from './AppImage.module.css';
import { assetUrl } from './assets';
import { Icon } from './Icon';
import { type Picture, usePicture } from './usePicture';

export interface AppImageProps {
  /** A picture of the app by its name, one from the web by its address, or a file on the phone by its path. */
  source: 'asset' | 'network' | 'file' | 'svg';
  path: string;
  /** Where a file comes from that may have left the phone. */
  origin?: string;
  /** In design units; without them the picture fills its box. */
  width?: number;
  height?: number;
  radius?: number;
  fit?: CSSProperties['objectFit'];
  /** Draws an asset's shape in one colour. */
  tint?: string;
  alt?: string;
  /** What shows while a picture is on its way, and in its place when it cannot be had. */
  fallback?: string;
  className?: string;
}

/** Any picture of the app. It takes its room at once, and fades in when it had to be fetched. */
export function AppImage(props: AppImageProps) {
  const { source, path, width, height = width, radius, tint, className = '' } = props;
  if (tint && width)
    return <Icon name={path} width={width} height={height} color={tint} className={className} />;
  const style = { width: width && w(width), height: height && w(height), borderRadius: radius && r(radius) };
  if (source === 'asset' || source === 'svg')
    return (
      <img
        className={`${styles.asset} ${className}`}
        src={assetUrl(path)}
        alt={props.alt ?? ''}
        draggable={false}
        style={{ ...style, objectFit: props.fit }}
      />
    );
  return (
    <span className={`${styles.box} ${className}`} style={style}>
      <FetchedPicture {...props} />
    </span>
  );
}

/** Names of other things are no pictures. */
const PICTURE = /^(https?|local|quon-)/;

function FetchedPicture(props: AppImageProps) {
  const picture = usePicture(PICTURE.test(props.path) ? props.path : undefined, props.origin);
  return <FadingPicture {...props} picture={picture} />;
}

function FadingPicture({ picture, fit, alt = '', fallback }: AppImageProps & { picture: Picture }) {
  const { address, ready, failed } = picture;
  const [drawn, setDrawn] = useState<string>();
  const [broken, setBroken] = useState<string>();
  if (failed || (address && broken === address)) {
    const sign = assetUrl(fallback ?? 'assets/source/image_broken.png');
    return <img className={styles.picture} src={sign} alt={alt} draggable={false} />;
  }
  const visible = ready || (address !== undefined && drawn === address);
  return (
    <>
      {!visible &&
        (fallback ? (
          <img className={styles.picture} src={assetUrl(fallback)} alt="" draggable={false} />
        ) : (
          <SkeletonBox className={styles.picture} />
        ))}
      {address && (
        <img
          className={`${styles.picture} ${styles.fetched}`}
          data-visible={visible}
          src={address}
          alt={alt}
          draggable={false}
          style={{ objectFit: fit }}
          onLoad={() => setDrawn(address)}
          onError={() => setBroken(address)}
        />
      )}
    </>
  );
}

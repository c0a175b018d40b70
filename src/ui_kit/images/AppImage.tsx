import { type CSSProperties, type ReactNode, useEffect, useState } from 'react';
import { retryOnReconnect } from '@/api/client/untilReachable';
import { r, w } from '../layout/units';
import { SkeletonBox } from '../placeholders/SkeletonBox';
import styles from './AppImage.module.css';
import { assetUrl, heldAssetUrl } from './assets';
import { Icon } from './Icon';
import { usePicture } from './usePicture';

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
  /** What shows while a picture is on its way, by default a skeleton. */
  meanwhile?: string;
  /** What shows in its place when it cannot be had. */
  fallback?: string;
  /** Nothing is fetched from the web any more; this stands in the place of what the phone hasn't kept. */
  expired?: ReactNode;
  className?: string;
}

/** Any picture of the app. It takes its room at once, and fades in when it had to be fetched. */
export function AppImage(props: AppImageProps) {
  const { source, path, width, height = width, radius, tint, className = '' } = props;
  if (tint && width)
    return <Icon name={path} width={width} height={height} color={tint} className={className} />;
  const style = { width: width && w(width), height: height && w(height), borderRadius: radius && r(radius) };
  const shown = { ...props, className, style };
  const isOwn = source === 'asset' || source === 'svg';
  return isOwn ? <OwnPicture {...shown} /> : <FetchedPicture {...shown} />;
}

/** The app's own pictures come from its host: what a lost line kept away is fetched when it is back. */
function OwnPicture(props: ShownProps) {
  const address = heldAssetUrl(props.path);
  const [missing, setMissing] = useState<string>();
  useEffect(() => (missing ? retryOnReconnect(() => setMissing(undefined)) : undefined), [missing]);
  if (missing === address) return <span className={`${styles.box} ${props.className}`} style={props.style} />;
  return <PlainPicture {...props} address={address} onError={() => setMissing(address)} />;
}

type ShownProps = AppImageProps & { className: string; style: CSSProperties };

function PlainPicture(props: ShownProps & { address: string; onError?: () => void }) {
  const { address, className, style, fit, alt = '', onError } = props;
  return (
    <img
      className={`${styles.plain} ${className}`}
      src={address}
      alt={alt}
      draggable={false}
      style={{ ...style, objectFit: fit }}
      onError={onError}
    />
  );
}

/** Names of other things are no pictures. */
const PICTURE = /^(https?|local|quon-)/;

function FetchedPicture(props: ShownProps) {
  const { path, origin, className, style, fit, alt = '', expired } = props;
  const { meanwhile, fallback = 'assets/source/image_broken.svg' } = props;
  const { address, ready, failed } = usePicture(PICTURE.test(path) ? path : undefined, origin, !!expired);
  const [drawn, setDrawn] = useState<string>();
  const [broken, setBroken] = useState<string>();
  const isBroken = failed || (address !== undefined && address === broken) || (path && !PICTURE.test(path));
  const onError = () => setBroken(address);
  // Nothing to wait for: lists that scroll are full of faces which other rows show already.
  if (address && ready && !isBroken) return <PlainPicture {...props} address={address} onError={onError} />;

  if (isBroken && expired)
    return (
      <span className={`${styles.box} ${className}`} style={style}>
        {expired}
      </span>
    );

  // A place without a logo: nothing is on its way.
  if (path === '') return <span className={`${styles.box} ${className}`} style={style} />;

  const isDrawn = address !== undefined && address === drawn;
  const inItsPlace = isBroken ? fallback : meanwhile;
  return (
    <span className={`${styles.box} ${className}`} style={style}>
      {!isDrawn &&
        (inItsPlace ? (
          <span
            className={styles.inItsPlace}
            {...(isBroken && alt && { role: 'img', 'aria-label': alt })}
            style={{ backgroundImage: `url("${assetUrl(inItsPlace)}")` }}
          />
        ) : (
          <SkeletonBox className={styles.picture} />
        ))}
      {address && !isBroken && (
        <img
          className={`${styles.picture} ${styles.fetched}`}
          data-visible={isDrawn}
          src={address}
          alt={alt}
          draggable={false}
          style={{ objectFit: fit }}
          onLoad={({ currentTarget }) => {
            if (!isDrawn) currentTarget.dataset.visible = 'soon';
          }}
          // It has faded in over what stood in its place. Other than a transition, an animation always comes to an end.
          onAnimationEnd={() => setDrawn(address)}
          onError={onError}
        />
      )}
    </span>
  );
}

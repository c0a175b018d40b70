import { type CSSProperties, type ReactNode, useEffect, useState } from 'react';
import { retryOnReconnect } from '@/api/client/untilReachable';
import { r, w } from '../layout/units';
import { SkeletonBox } from '../placeholders/SkeletonBox';
import styles from './AppImage.module.css';
import { assetUrl, preloadedAssetUrl } from './assets';
import { Icon } from './Icon';
import { usePicture } from './usePicture';

export interface AppImageProps {
  /** Whether `path` is the name of an asset, a web address, or the path of a file on the phone. */
  source: 'asset' | 'network' | 'file' | 'svg';
  path: string;
  /** The web address of a file that may have been deleted from the phone. */
  origin?: string;
  /** In design units. By default, the image fills its container. */
  width?: number;
  height?: number;
  radius?: number;
  fit?: CSSProperties['objectFit'];
  /** Draws an asset in a single colour. */
  tint?: string;
  alt?: string;
  /** The asset to show while the image loads. By default, it is a skeleton. */
  placeholder?: string;
  /** The asset to show if the image fails to load. */
  fallback?: string;
  /** For an image that has expired on the server: shown if the phone has no copy. Nothing is downloaded then. */
  expiredContent?: ReactNode;
  className?: string;
}

/** Shows any image. Its size is reserved while it loads, and it fades in. */
export function AppImage(props: AppImageProps) {
  const { source, path, width, height = width, radius, tint, className = '' } = props;
  if (tint && width)
    return <Icon name={path} width={width} height={height} color={tint} className={className} />;
  const style = { width: width && w(width), height: height && w(height), borderRadius: radius && r(radius) };
  const imageProps = { ...props, className, style };
  const isAsset = source === 'asset' || source === 'svg';
  return isAsset ? <AssetImage {...imageProps} /> : <LoadedImage {...imageProps} />;
}

type ImageProps = AppImageProps & { className: string; style: CSSProperties };

/** An asset of the app. If it fails to load, it is retried when the phone is online again. */
function AssetImage(props: ImageProps) {
  const address = preloadedAssetUrl(props.path);
  const [failedAddress, setFailedAddress] = useState<string>();
  useEffect(
    () => (failedAddress ? retryOnReconnect(() => setFailedAddress(undefined)) : undefined),
    [failedAddress],
  );
  if (failedAddress === address)
    return <span className={`${styles.box} ${props.className}`} style={props.style} />;
  return <PlainImage {...props} address={address} onError={() => setFailedAddress(address)} />;
}

function PlainImage(props: ImageProps & { address: string; onError?: () => void }) {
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

const IMAGE_ADDRESS = /^(https?|local|quon-)/;

/** An image from the web or the phone. It shows a placeholder while it loads, and something else if it fails. */
function LoadedImage(props: ImageProps) {
  const { path, origin, className, style, fit, alt = '', expiredContent } = props;
  const { placeholder, fallback = 'assets/source/image_broken.svg' } = props;
  const isAddress = IMAGE_ADDRESS.test(path);
  const { address, ready, failed } = usePicture(isAddress ? path : undefined, origin, !!expiredContent);
  const [shownAddress, setShownAddress] = useState<string>();
  const [brokenAddress, setBrokenAddress] = useState<string>();
  const isBroken = failed || (address !== undefined && address === brokenAddress) || (path && !isAddress);
  const onError = () => setBrokenAddress(address);
  // Another view shows the same image, so it needs no placeholder or animation. This keeps scrolling lists fast.
  if (address && ready && !isBroken) return <PlainImage {...props} address={address} onError={onError} />;

  const boxProps = { className: `${styles.box} ${className}`, style };
  if (isBroken && expiredContent) return <span {...boxProps}>{expiredContent}</span>;
  const hasNothingToLoad = path === '';
  if (hasNothingToLoad) return <span {...boxProps} />;

  const isShown = address !== undefined && address === shownAddress;
  const substitute = isBroken ? fallback : placeholder;
  return (
    <span {...boxProps}>
      {!isShown &&
        (substitute ? (
          <span
            className={styles.substitute}
            {...(isBroken && alt && { role: 'img', 'aria-label': alt })}
            style={{ backgroundImage: `url("${assetUrl(substitute)}")` }}
          />
        ) : (
          <SkeletonBox className={styles.picture} />
        ))}
      {address && !isBroken && (
        <img
          className={`${styles.picture} ${styles.loaded}`}
          data-visible={isShown}
          src={address}
          alt={alt}
          draggable={false}
          style={{ objectFit: fit }}
          onLoad={({ currentTarget }) => {
            if (!isShown) currentTarget.dataset.visible = 'fading';
          }}
          // Removes the placeholder. With a transition, the event could be missing, because it can be cancelled.
          onAnimationEnd={() => setShownAddress(address)}
          onError={onError}
        />
      )}
    </span>
  );
}

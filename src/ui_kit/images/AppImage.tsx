import { type CSSProperties, type ReactNode, useEffect, useState } from 'react';
import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import { r, w } from '../layout/units';
import { SkeletonBox } from '../placeholders/SkeletonBox';
import styles from './AppImage.module.css';
import { assetUrl, preloadPictures } from './assets';
import { Icon } from './Icon';
import { usePicture } from './usePicture';

export interface AppImageProps {
  /** What `path` is: the name of an asset, a URL, or the path of a file on the phone. */
  source: 'asset' | 'network' | 'file';
  path: string;
  /** The image's location on the server, used if `path` is a file that was deleted from the phone. */
  webReference?: string;
  /** In units of 1/375 of the screen width. By default, the image fills its container. */
  width?: number;
  height?: number;
  radius?: number;
  fit?: CSSProperties['objectFit'];
  /** Draws an asset in a single color. */
  tint?: string;
  alt?: string;
  /** The asset to show while the image loads. By default, a skeleton is shown. */
  placeholder?: string;
  /** The asset to show if the image fails to load. */
  fallback?: string;
  /**
   * The content to show in place of an image that was deleted from the server. If this is set, the app looks
   * for the image only in its cache.
   */
  expiredContent?: ReactNode;
  className?: string;
}

/**
 * Shows any image: an icon in a single color, another asset, or a picture from the web or the phone. Reserves
 * the image's space while it loads, then fades it in.
 */
export function AppImage(props: AppImageProps) {
  const { source, path, width, height = width, radius, tint, className = '' } = props;
  if (tint && width)
    return <Icon name={path} width={width} height={height} color={tint} className={className} />;
  const style = { width: width && w(width), height: height && w(height), borderRadius: radius && r(radius) };
  const imageProps = { ...props, className, style };
  return source === 'asset' ? <AssetImage {...imageProps} /> : <LoadedImage {...imageProps} />;
}

type ImageProps = AppImageProps & { className: string; style: CSSProperties };

/** Shows an asset of the app. If the asset fails to load, loads it again when the phone is back online. */
function AssetImage(props: ImageProps) {
  const { path, className, style } = props;
  // Keeps the asset in memory, so that it appears immediately when it is shown again.
  preloadPictures(path);
  const src = assetUrl(path);
  const [failedSrc, setFailedSrc] = useState<string>();
  useEffect(() => (failedSrc ? retryOnReconnect(() => setFailedSrc(undefined)) : undefined), [failedSrc]);
  if (failedSrc === src) return <Box className={className} style={style} />;
  return <PlainImage {...props} src={src} onError={() => setFailedSrc(src)} />;
}

/**
 * Matches a URL, a file on the phone such as "local:17-ab", and the object key of an upload such as
 * "quon-audit/ui/1.jpg".
 */
const LOADABLE_PATH = /^(https?|local|quon-)/;

/** An image from the web or the phone, with a placeholder while it loads and a fallback if it fails. */
function LoadedImage(props: ImageProps) {
  const { path, webReference, className, style, alt = '', expiredContent } = props;
  const { placeholder, fallback = 'assets/source/image_broken.svg' } = props;
  const isLoadable = LOADABLE_PATH.test(path);
  const picture = usePicture(isLoadable ? path : undefined, {
    webReference,
    fromCacheOnly: Boolean(expiredContent),
  });
  const { src } = picture;
  const [brokenSrc, setBrokenSrc] = useState<string>();
  const cannotBeShown = src !== undefined && src === brokenSrc;
  const isBroken = !isLoadable || picture.hasFailed || cannotBeShown;
  const onError = () => setBrokenSrc(src);

  // Without a path, there is nothing to load. Only reserve the space.
  if (path === '') return <Box className={className} style={style} />;
  if (isBroken)
    return (
      <Box className={className} style={style}>
        {expiredContent || <Substitute asset={fallback} alt={alt} />}
      </Box>
    );
  // Skip the placeholder and the animation, so that lists scroll faster.
  if (src && picture.isPreloaded) return <PlainImage {...props} src={src} onError={onError} />;
  return (
    <Box className={className} style={style}>
      <FadingImage src={src} alt={alt} fit={props.fit} placeholder={placeholder} onError={onError} />
    </Box>
  );
}

interface BoxProps {
  className: string;
  style: CSSProperties;
  children?: ReactNode;
}

/** Reserves the space of an image. */
const Box = ({ className, style, children }: BoxProps) => (
  <span className={`${styles.box} ${className}`} style={style}>
    {children}
  </span>
);

interface ImgProps extends Pick<AppImageProps, 'alt' | 'fit'> {
  /** Undefined while the image is being downloaded. */
  src: string | undefined;
  onError: () => void;
}

function PlainImage({ src, className, style, fit, alt = '', onError }: ImgProps & BoxProps) {
  return (
    <img
      className={`${styles.plain} ${className}`}
      src={src}
      alt={alt}
      draggable={false}
      style={{ ...style, objectFit: fit }}
      onError={onError}
    />
  );
}

/** Covers a placeholder with the image as soon as the image has loaded. */
function FadingImage({ src, alt, fit, placeholder, onError }: ImgProps & { placeholder?: string }) {
  const [shownSrc, setShownSrc] = useState<string>();
  const isShown = src !== undefined && src === shownSrc;
  return (
    <>
      {!isShown &&
        (placeholder ? <Substitute asset={placeholder} /> : <SkeletonBox className={styles.picture} />)}
      {src && (
        <img
          className={`${styles.picture} ${styles.loaded}`}
          data-visible={isShown}
          src={src}
          alt={alt}
          draggable={false}
          style={{ objectFit: fit }}
          onLoad={({ currentTarget }) => {
            if (!isShown) currentTarget.dataset.visible = 'fading';
          }}
          // Remove the placeholder when the image has faded in. The fade is an animation and not a
          // transition, because browsers don't always send `transitionend`.
          onAnimationEnd={() => setShownSrc(src)}
          onError={onError}
        />
      )}
    </>
  );
}

/** Shows an asset in place of an image that is loading or broken. */
function Substitute({ asset, alt }: { asset: string; alt?: string }) {
  const accessibleName = alt && { role: 'img', 'aria-label': alt };
  const style = { backgroundImage: `url("${assetUrl(asset)}")` };
  return <span className={styles.substitute} style={style} {...accessibleName} />;
}

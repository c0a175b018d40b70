import type { ReactNode } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage, type AppImageProps } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { usePicture } from '@/ui_kit/images/usePicture';
import styles from './ChatPicture.module.css';

interface ChatMedia {
  /** The path of the file on this phone, or an empty string. */
  localPath: string;
  url: string;
  /** Whether the server has deleted the file. Only a cached copy can then be shown. */
  isExpired: boolean;
}

type ChatPictureProps = Omit<AppImageProps, 'source' | 'path' | 'webReference' | 'expiredContent'> &
  ChatMedia;

/** `small` is wide enough for a message bubble on any phone. `large` is the usual width of a photo. */
const WIDTHS_PX = { small: 450, large: 4000 };

/**
 * In units of 1/375 of the screen width. Narrower pictures, such as those in quotes, get a small
 * `ExpiredMark`.
 */
const MIN_WIDTH_FOR_LARGE_MARK = 100;

/** Returns the URL of a smaller version of an image. Photos in full size would make scrolling stutter. */
export function resizedImageUrl(url: string, size: keyof typeof WIDTHS_PX): string {
  return url && `${url.split('?', 1)[0]}?x-oss-process=image/resize,w_${WIDTHS_PX[size]}`;
}

/** A photo, or the cover of a video. */
export function ChatPicture({ localPath, url, isExpired, ...rest }: ChatPictureProps) {
  if (!localPath && !url)
    return <AppImage {...rest} source="asset" path="assets/source/image_broken.svg" fit="cover" />;
  const smallUrl = resizedImageUrl(url, 'small');
  const isNarrow = rest.width !== undefined && rest.width < MIN_WIDTH_FOR_LARGE_MARK;
  return (
    <AppImage
      source="network"
      path={localPath || smallUrl}
      webReference={smallUrl}
      fit="cover"
      expiredContent={isExpired && <ExpiredMark isSmall={isNarrow} />}
      {...rest}
    />
  );
}

interface PictureButtonProps {
  media: ChatMedia;
  label?: string;
  onTap(): void;
  children: ReactNode;
}

/**
 * Makes a picture tappable, unless it has expired and isn't cached. The
 * full-screen viewer finds the picture by its `data-picture` attribute.
 */
export function PictureButton({ media, label, onTap, children }: PictureButtonProps) {
  const { localPath, url, isExpired } = media;
  const smallUrl = resizedImageUrl(url, 'small');
  // Without a URL, `usePicture` does nothing, so pictures that haven't expired never count as failed.
  const cached = usePicture(isExpired ? localPath || smallUrl : undefined, {
    webReference: smallUrl,
    fromCacheOnly: true,
  });
  return (
    <Pressable
      className={styles.frame}
      label={label}
      disabled={cached.hasFailed}
      onClick={onTap}
      data-picture
    >
      {children}
    </Pressable>
  );
}

function ExpiredMark({ isSmall }: { isSmall: boolean }) {
  return (
    <span className={styles.expired} data-small={isSmall}>
      <Icon name="assets/svgs/source_oudate.svg" width={isSmall ? 18 : 29} />
      {t('contentExpired')}
    </span>
  );
}

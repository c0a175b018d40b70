import type { ReactNode } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage, type AppImageProps } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { usePicture } from '@/ui_kit/images/usePicture';
import styles from './ChatPicture.module.css';

interface ChatMedia {
  /** Where it lies on the phone, if it does. */
  local: string;
  url: string;
  isExpired: boolean;
}

type ChatPictureProps = Omit<AppImageProps, 'source' | 'path' | 'origin' | 'expiredContent'> & ChatMedia;

/** In pixels: as wide as a bubble is on the sharpest phones, and as photographs are. */
const WIDTHS = { small: 450, large: 4000 };

/**
 * A picture that somebody has sent. Its width is always asked for: whole photographs would make a list that scrolls
 * miss frames. What else stands behind the address doesn't count.
 */
export function sentPicture(url: string, size: keyof typeof WIDTHS): string {
  return url && `${url.split('?', 1)[0]}?x-oss-process=image/resize,w_${WIDTHS[size]}`;
}

/** A photo, or the first picture of a video: fetched in its first days, and shown later if the phone has kept it. */
export function ChatPicture({ local, url, isExpired, ...rest }: ChatPictureProps) {
  if (!local && !url)
    return <AppImage {...rest} source="asset" path="assets/source/image_broken.svg" fit="cover" />;
  const expired = isExpired && <ExpiredMark isSmall={Number(rest.width) < 100} />;
  const small = sentPicture(url, 'small');
  return (
    <AppImage
      source="network"
      path={local || small}
      origin={small}
      fit="cover"
      expiredContent={expired}
      {...rest}
    />
  );
}

interface PictureFrameProps {
  media: ChatMedia;
  label?: string;
  onTap(): void;
  children: ReactNode;
}

/** What a tap does with a picture or video. Nothing once it has expired and the phone hasn't kept it. */
export function PictureFrame({ media, label, onTap, children }: PictureFrameProps) {
  const { local, url, isExpired } = media;
  const small = sentPicture(url, 'small');
  const { failed } = usePicture(isExpired ? local || small : undefined, small, true);
  return (
    <Pressable className={styles.frame} label={label} disabled={failed} onClick={onTap} data-picture>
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

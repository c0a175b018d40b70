import { t } from '@/app/texts/texts';
import { AppImage, type AppImageProps } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import styles from './ChatPicture.module.css';

type ChatPictureProps = Omit<AppImageProps, 'source' | 'path' | 'origin' | 'expired'> & {
  /** Where it lies on the phone, if it does. */
  local: string;
  url: string;
  isExpired: boolean;
};

/** In pixels: as wide as a bubble is on the sharpest phones. */
const WIDTH = 450;

/** The picture as a chat shows it: whole photographs would make a list that scrolls miss frames. */
export function smallPicture(url: string): string {
  return url === '' || url.includes('?') ? url : `${url}?x-oss-process=image/resize,w_${WIDTH}`;
}

/** A photo, or the first picture of a video: fetched in its first days, and shown later if the phone has kept it. */
export function ChatPicture({ local, url, isExpired, ...rest }: ChatPictureProps) {
  if (!local && !url)
    return <AppImage {...rest} source="asset" path="assets/source/image_broken.svg" fit="cover" />;
  const expired = isExpired && <ExpiredMark isSmall={Number(rest.width) < 100} />;
  const small = smallPicture(url);
  return (
    <AppImage source="network" path={local || small} origin={small} fit="cover" expired={expired} {...rest} />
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

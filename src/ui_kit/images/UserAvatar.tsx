import { observer } from 'mobx-react-lite';
import type { CSSProperties } from 'react';
import { t } from '@/app/texts/texts';
import { MIN_TOUCH_SIZE, Pressable } from '../buttons/Pressable';
import { r, w } from '../layout/units';
import { SkeletonBox } from '../placeholders/SkeletonBox';
import { openUserPage } from '../users/openUserPage';
import { useOwnProfile } from '../users/useOwnProfile';
import { AppImage } from './AppImage';
import { avatarSource, DEFAULT_AVATAR } from './avatarSource';
import styles from './UserAvatar.module.css';

interface UserAvatarProps {
  /** The URL of the picture, or the name of a system conversation's avatar. */
  avatar: string;
  size: number;
  /** 0 if the avatar belongs to no user. */
  userId?: number;
  /** By default, the avatar is round. */
  radius?: number;
  /** Makes the avatar a button that opens the user's page. */
  clickable?: boolean;
  /** The button's accessible name, if the user's name isn't shown beside it. */
  name?: string;
  /** If set, the verified badge is shown with this height. */
  verifiedBadgeHeight?: number;
  /**
   * If the avatar is shown at one of the user's pins (extra positions on the map), the number of that pin.
   */
  pinNumber?: number;
  distance?: string;
  className?: string;
}

export const UserAvatar = observer(function UserAvatar(props: UserAvatarProps) {
  const {
    avatar,
    size,
    userId = 0,
    radius = size,
    clickable = false,
    verifiedBadgeHeight,
    className = '',
  } = props;
  const path = avatarSource(avatar, useOwnProfile(userId)?.avatar);
  const content = (
    <>
      <AvatarPicture path={path} size={size} radius={radius} />
      {verifiedBadgeHeight !== undefined && (
        <span
          className={styles.verifiedBadge}
          style={{ '--badge-height': w(verifiedBadgeHeight) } as CSSProperties}
        />
      )}
    </>
  );
  const boxProps = { className: `${styles.avatar} ${className}`, style: { borderRadius: r(radius) } };
  if (!clickable || userId === 0) return <span {...boxProps}>{content}</span>;
  const { name, pinNumber, distance } = props;
  const open = () => openUserPage({ userId, pinNumber, distance });
  return (
    <Pressable
      {...boxProps}
      press="none"
      isSmall={size < MIN_TOUCH_SIZE}
      label={name || t('avatar')}
      onClick={open}
    >
      {content}
    </Pressable>
  );
});

interface AvatarPictureProps {
  /** The name of an asset or a URL. */
  path: string | undefined;
  size: number;
  radius: number;
}

function AvatarPicture({ path, size, radius }: AvatarPictureProps) {
  if (!path) return <SkeletonBox width={size} height={size} radius={radius} />;
  const source = path.startsWith('assets') ? 'asset' : 'network';
  return <AppImage source={source} path={path} fallback={DEFAULT_AVATAR} width={size} radius={radius} />;
}

import { t } from '@/app/texts/texts';
import { MIN_TOUCH_SIZE, Pressable } from '../buttons/Pressable';
import { w } from '../layout/units';
import { openUserPage } from '../users/openUserPage';
import { assetUrl } from './assets';
import { avatarSource, DEFAULT_AVATAR } from './avatarSource';
import styles from './ListAvatar.module.css';
import { usePicture } from './usePicture';

interface ListAvatarProps {
  avatar: string;
  size: number;
  /** Makes the avatar a button that opens the user's page. */
  userId?: number;
  isVerified?: boolean;
  distance?: string;
}

/**
 * A user's picture in a scrolling list. The picture is a CSS background, because `img` elements that load and
 * fade in make scrolling stutter.
 */
export function ListAvatar({ avatar, size, userId, isVerified = false, distance }: ListAvatarProps) {
  const url = useAvatarUrl(avatar);
  const avatarProps = {
    className: styles.avatar,
    style: { width: w(size), height: w(size), backgroundImage: url && `url("${url}")` },
    'data-verified': isVerified,
  };
  if (!userId) return <span {...avatarProps} />;
  const open = () => openUserPage({ userId, distance });
  const isSmall = size < MIN_TOUCH_SIZE;
  return <Pressable {...avatarProps} press="none" isSmall={isSmall} label={t('avatar')} onClick={open} />;
}

/** Returns undefined while the avatar is loading. */
function useAvatarUrl(avatar: string): string | undefined {
  const source = avatarSource(avatar) ?? DEFAULT_AVATAR;
  const isAsset = source.startsWith('assets');
  const picture = usePicture(isAsset ? undefined : source);
  if (isAsset) return assetUrl(source);
  return picture.hasFailed ? assetUrl(DEFAULT_AVATAR) : picture.src;
}

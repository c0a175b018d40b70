import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { w } from '../layout/units';
import { openUserPage } from '../users/openUserPage';
import { assetUrl } from './assets';
import { avatarSource, DEFAULT_AVATAR } from './avatarSource';
import styles from './ListAvatar.module.css';
import { usePicture } from './usePicture';

interface ListAvatarProps {
  avatar: string;
  size: number;
  /** 0 if the avatar isn't a button. */
  userId: number;
  isVerified?: boolean;
  distance?: string;
}

/**
 * A user's picture in a scrolling list. A tap opens the user's page. The picture is a CSS background, because `img`
 * elements that load and fade in make scrolling stutter.
 */
export function ListAvatar({ avatar, size, userId, isVerified = false, distance }: ListAvatarProps) {
  const source = avatarSource(avatar) ?? DEFAULT_AVATAR;
  const isAsset = source.startsWith('assets');
  const { address, failed } = usePicture(isAsset ? undefined : source);
  const shown = isAsset ? assetUrl(source) : failed ? assetUrl(DEFAULT_AVATAR) : address;
  const look = {
    className: styles.avatar,
    style: { width: w(size), height: w(size), backgroundImage: shown && `url("${shown}")` },
    'data-verified': isVerified,
  };
  if (userId === 0) return <span {...look} />;
  const open = () => openUserPage({ userId, distance });
  return <Pressable {...look} press="none" isSmall={size < 24} label={t('avatar')} onClick={open} />;
}

import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { r, w } from '../layout/units';
import { SkeletonBox } from '../placeholders/SkeletonBox';
import { openUserPage } from '../users/openUserPage';
import { useOwnProfile } from '../users/useOwnProfile';
import { AppImage } from './AppImage';
import { avatarSource, DEFAULT_AVATAR } from './avatarSource';
import styles from './UserAvatar.module.css';

interface UserAvatarProps {
  /** The address, or the name that a system conversation has in its place. */
  avatar: string;
  size: number;
  /** 0 for nobody in particular. */
  userId?: number;
  /** By default round. */
  radius?: number;
  /** Opens the user's page. */
  clickable?: boolean;
  /** What a screen reader says of the button, where no name stands beside it. */
  name?: string;
  /** The height of the seal of verified users; none without it. */
  seal?: number;
  /** What the user's page is told about where he was met. */
  shadowNumber?: number;
  distance?: string;
  className?: string;
}

export const UserAvatar = observer(function UserAvatar(props: UserAvatarProps) {
  const { avatar, size, userId = 0, radius = size, clickable = false, seal, className = '' } = props;
  const path = avatarSource(avatar, useOwnProfile(userId)?.avatar);
  const box = { width: size, height: size, radius };
  const content = (
    <>
      {path ? (
        <AppImage
          source={path.startsWith('assets') ? 'asset' : 'network'}
          path={path}
          fallback={DEFAULT_AVATAR}
          {...box}
        />
      ) : (
        <SkeletonBox {...box} />
      )}
      {seal !== undefined && <span className={styles.seal} style={{ height: `round(${w(seal)}, 1px)` }} />}
    </>
  );
  const frame = { className: `${styles.avatar} ${className}`, style: { borderRadius: r(radius) } };
  if (!clickable || userId === 0) return <span {...frame}>{content}</span>;
  const { name, shadowNumber, distance } = props;
  const open = () => openUserPage({ userId, shadowNumber, distance });
  return (
    <Pressable {...frame} press="none" isSmall={size < 24} label={name || t('avatar')} onClick={open}>
      {content}
    </Pressable>
  );
});

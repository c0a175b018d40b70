import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { assetUrl } from '@/ui_kit/images/assets';
import { avatarSource, DEFAULT_AVATAR } from '@/ui_kit/images/avatarSource';
import { usePicture } from '@/ui_kit/images/usePicture';
import type { Sender } from '../model/ChatModel';
import styles from './SenderAvatar.module.css';

/**
 * The face beside a message; a tap opens its user's page. It is the button's background: a picture element in each
 * row, which loads and says so whenever the row comes back, took a third of the time that scrolling takes.
 */
export function SenderAvatar({ sender, label }: { sender: Sender; label: string }) {
  const { avatar, userId, distance, isVerified } = sender;
  const source = avatarSource(avatar) ?? DEFAULT_AVATAR;
  const isAsset = source.startsWith('assets');
  const { address = assetUrl(isAsset ? source : DEFAULT_AVATAR) } = usePicture(isAsset ? undefined : source);
  const look = {
    className: styles.avatar,
    style: { backgroundImage: `url("${address}")` },
    'data-verified': isVerified,
  };
  if (userId === 0) return <span {...look} />;
  const open = () => openNamedRoute('/user_user_home', { userId, distance }, { skipIfCurrent: false });
  return <Pressable {...look} press="none" label={label} onClick={open} />;
}

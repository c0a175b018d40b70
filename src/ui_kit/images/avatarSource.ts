/** The server sends the name of an asset instead of a URL for system conversations. */
const SYSTEM_AVATARS = /convo_avatar_(cs|reply|admin|call|fans|like)/;
export const DEFAULT_AVATAR = 'assets/source/avatar_user.webp';

/**
 * Returns the asset or URL of an avatar, or undefined if `avatar` is neither. For the signed-in user, pass
 * their current avatar as `ownNewest`.
 */
export function avatarSource(avatar: string, ownNewest?: string): string | undefined {
  if (avatar === '' || avatar.includes('avatar.jpg')) return DEFAULT_AVATAR;
  const [systemAvatar] = SYSTEM_AVATARS.exec(avatar) ?? [];
  if (systemAvatar) return `assets/source/${systemAvatar}.svg`;
  if (avatar.includes('http')) return ownNewest || avatar;
  return undefined;
}

const SYSTEM_AVATARS = /convo_avatar_(cs|reply|admin|call|fans|like)/;
export const DEFAULT_AVATAR = 'assets/source/avatar_user.webp';

/**
 * Returns the image for an avatar: an asset's name, an address, or undefined while it is unknown. System
 * conversations have the name of an asset instead of an address. For the signed-in user, pass their current avatar as
 * `ownNewest`.
 */
export function avatarSource(avatar: string, ownNewest?: string): string | undefined {
  if (avatar === '' || avatar.includes('avatar.jpg')) return DEFAULT_AVATAR;
  const system = SYSTEM_AVATARS.exec(avatar);
  if (system) return `assets/source/${system[0]}.svg`;
  if (avatar.includes('http')) return ownNewest || avatar;
  return undefined;
}

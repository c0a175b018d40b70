const SYSTEM_AVATARS = /convo_avatar_(cs|reply|admin|call|fans|like)/;
export const DEFAULT_AVATAR = 'assets/source/avatar_user.webp';

/**
 * What to draw for an avatar: a picture of the app ("assets/…"), an address, or nothing yet. System conversations
 * carry names in place of addresses; the signed-in user's own picture is always the newest.
 */
export function avatarSource(avatar: string, ownNewest?: string): string | undefined {
  if (avatar === '' || avatar.includes('avatar.jpg')) return DEFAULT_AVATAR;
  const system = SYSTEM_AVATARS.exec(avatar);
  if (system) return `assets/source/${system[0]}.svg`;
  if (avatar.includes('http')) return ownNewest || avatar;
  return undefined;
}

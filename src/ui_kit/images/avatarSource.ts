/** For system conversations, the server sends the name of an asset instead of a URL. */
const SYSTEM_AVATARS = /convo_avatar_(cs|reply|admin|call|fans|like)/;
export const DEFAULT_AVATAR = 'assets/source/avatar_user.webp';

/**
 * Returns the URL or the asset to show for `avatar`, or undefined if the name is unknown. The signed-in
 * user's `avatar` may be outdated, so pass their current one as `ownNewest`.
 */
export function avatarSource(avatar: string, ownNewest?: string): string | undefined {
  const newest = ownNewest || avatar;
  if (newest === '' || newest.includes('avatar.jpg')) return DEFAULT_AVATAR;
  if (ownNewest) return ownNewest;
  const [systemAvatar] = SYSTEM_AVATARS.exec(avatar) ?? [];
  if (systemAvatar) return `assets/source/${systemAvatar}.svg`;
  return avatar.includes('http') ? avatar : undefined;
}

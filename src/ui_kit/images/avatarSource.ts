/** For system conversations, the server sends the name of an asset instead of a URL. */
const SYSTEM_AVATARS = /convo_avatar_(cs|reply|admin|call|fans|like)/;
export const DEFAULT_AVATAR = 'assets/source/avatar_user.webp';

/**
 * Returns the URL or the asset to show for `avatar`, or undefined if the name is unknown. The signed-in
 * user's `avatar` may be outdated, so pass their current one as `ownNewest`.
 */
export function avatarSource(avatar: string, ownNewest?: string): string | undefined {
  if (avatar === '' || avatar.includes('avatar.jpg')) return DEFAULT_AVATAR;
  const [systemAvatar] = SYSTEM_AVATARS.exec(avatar) ?? [];
  if (systemAvatar) return `assets/source/${systemAvatar}.svg`;
  if (avatar.includes('http')) return ownNewest || avatar;
  return undefined;
}

import type { Backend } from './backend';
import { notAllowed } from './refusal';

/** Switches that only members may turn on. Whoever had one on when the membership ended keeps it. */
const switches = new Set([
  'hiddenOnline',
  'hiddenLocation',
  'preventSaveAvatarAlbum',
  'pushUnfollow',
  'StealthMode',
  'disableReadReceiptForStranger',
]);

export function checkSwitches(
  { memberships }: Backend,
  userId: number,
  changes: Record<string, boolean>,
): void {
  const turnedOn = Object.keys(changes).some((name) => changes[name] && switches.has(name));
  if (turnedOn && memberships.levelOf(userId) === 0)
    throw notAllowed('该功能仅限会员使用', 'This is for members only');
}

/*
 * Rejects a settings change that turns on a members-only switch while the user's level is 0.
 */
import { membersOnly } from '@/settings/switches/membersOnly';
import type { Backend } from '../backend';
import { permissionDenied } from '../gateway/errors';

export function checkSwitches(
  { memberships }: Backend,
  userId: number,
  changes: Record<string, boolean>,
): void {
  // Switches being turned off don't count, so former members can still do that.
  const turnedOn = Object.keys(changes).some((name) => changes[name] && membersOnly.has(name));
  if (turnedOn && memberships.levelOf(userId) === 0)
    throw permissionDenied('该功能仅限会员使用', 'This is for members only');
}

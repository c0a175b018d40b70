import { membersOnly } from '@/settings/switches/membersOnly';
import { permissionDenied } from '../gateway/errors';
import type { Stores } from '../stores';
import type { PrivacySettings, User, UserSettings } from './users';

type Switches = UserSettings & PrivacySettings;

/** Whether a switch of somebody's settings is in force: what only members may turn on ends with their membership. */
export function isOn(
  { memberships }: Stores,
  { id, settings, privacy }: User,
  name: keyof Switches,
): boolean {
  const isTurnedOn = { ...settings, ...privacy }[name];
  return isTurnedOn && (!membersOnly.has(name) || memberships.levelOf(id) > 0);
}

/** The same for all switches of a page. */
export function inForce<S extends UserSettings | PrivacySettings>(
  stores: Stores,
  user: User,
  switches: S,
): S {
  const names = Object.keys(switches) as (keyof Switches)[];
  return Object.fromEntries(names.map((name) => [name, isOn(stores, user, name)])) as unknown as S;
}

/** Refuses what only members may turn on. */
export function checkMayTurnOn({ memberships }: Stores, userId: number, changes: Partial<Switches>): void {
  const wanted = Object.entries(changes).some(([name, isOn]) => isOn && membersOnly.has(name));
  if (wanted && memberships.levelOf(userId) === 0)
    throw permissionDenied('该功能仅限会员使用', 'This is for members only');
}

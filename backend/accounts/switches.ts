import { membersOnly } from '@/settings/switches/membersOnly';
import type { Stores } from '../stores';
import type { PrivacySettings, User, UserSettings } from './users';

export type Switches = UserSettings & PrivacySettings;

/** Whether a switch of somebody's settings is in force: what only members may turn on ends with their membership. */
export function isOn(
  { memberships }: Stores,
  { id, settings, privacy }: User,
  name: keyof Switches,
): boolean {
  const isTurnedOn = { ...settings, ...privacy }[name];
  return isTurnedOn && (!membersOnly.has(name) || memberships.levelOf(id) > 0);
}

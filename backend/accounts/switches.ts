import { membersOnly } from '@/settings/switches/membersOnly';
import type { Stores } from '../stores';
import type { PrivacySettings, User, UserSettings } from './users';

export type Switches = UserSettings & PrivacySettings;

/** Whether a setting is in effect. Without a membership, settings for members are always off. */
export function isSettingOn(
  { memberships }: Stores,
  { id, settings, privacy }: User,
  name: keyof Switches,
): boolean {
  const isTurnedOn = { ...settings, ...privacy }[name];
  return isTurnedOn && (!membersOnly.has(name) || memberships.levelOf(id) > 0);
}

/*
 * Decides whether a user matches the criteria of a search for people. Every criterion that is set
 * must be met, while an unset one lets everybody pass. Most values come from the profile, but
 * activity depends on the last presence and VIP status on the memberships.
 */
import { isOn } from '../accounts/switches';
import type { User } from '../accounts/users';
import { onlineFor } from '../formatting';
import { ageOn, isVerified, zodiacOf } from '../people/personCard';
import type { Stores } from '../stores';

/** What the three searches for people have in common. An open end is 0, false or an empty list. */
export interface PersonFilter {
  role: number[];
  isFace: boolean;
  isActive?: boolean;
  isVerified: boolean;
  isVip: boolean;
  ageMin: number;
  ageMax: number;
  heightMin: number;
  heightMax: number;
  weightMin: number;
  weightMax: number;
  zodiac: string[];
  relationship: number[];
  friendshipPurpose: number[];
  language: number[];
  mbti: number[];
}

/** Searches number relationships in another order than profiles do. */
const relationshipInProfile = [0, 2, 3, 4, 1];

export function fits(stores: Stores, filter: PersonFilter, user: User): boolean {
  const { users, memberships, now } = stores;
  const { profile, settings } = user;
  const seen = users.presence(user.id);
  // Users who hide their online status count as inactive, so the filter doesn't reveal them.
  const isActive = seen !== undefined && now() - seen.at < onlineFor && !isOn(stores, user, 'hiddenOnline');
  // One common item is enough: wanted [1, 2] matches [2, 5]. Single values are passed as a list of
  // one.
  const shares = (wanted: number[], has: number[]) =>
    wanted.length === 0 || has.some((item) => wanted.includes(item));
  // Both ends are inclusive, and 0 leaves an end open: 25 to 0 accepts 25 and 60, but not 24.
  const within = (value: number, min: number, max: number) =>
    (!min || value >= min) && (!max || value <= max);
  return (
    (!filter.isFace || profile.isFace) &&
    (!filter.isActive || isActive) &&
    (!filter.isVerified || isVerified(user)) &&
    // Who wears no badge doesn't want to be known by it.
    (!filter.isVip || (settings.showVip && memberships.levelOf(user.id) > 0)) &&
    within(ageOn(profile.birthday, now()), filter.ageMin, filter.ageMax) &&
    within(profile.height, filter.heightMin, filter.heightMax) &&
    within(profile.weight, filter.weightMin, filter.weightMax) &&
    (filter.zodiac.length === 0 || filter.zodiac.includes(zodiacOf(profile.birthday).key)) &&
    shares(filter.role, [profile.role]) &&
    shares(
      filter.relationship.map((item) => relationshipInProfile[item] ?? 0),
      [profile.relationship],
    ) &&
    shares(filter.friendshipPurpose, profile.friendshipPurpose) &&
    shares(filter.language, profile.language) &&
    shares(filter.mbti, [profile.mbti])
  );
}

import { foldForSearch } from '@/ui_kit/text/foldForSearch';
import { isSettingOn } from '../accounts/switches';
import { imUidOf, type User } from '../accounts/users';
import { distanceLabel, onlineLabel } from '../formatting';
import type { Caller } from '../gateway/authentication';
import { cityAt } from '../places/regions';
import type { Stores } from '../stores';
import { ageOn } from './birthday';
import { isDeleted, isOnline, isVerified } from './userStatus';
import { nearestVisible } from './visiblePosition';

/** The width of avatars in lists, on phones with the highest resolution. */
const AVATAR_WIDTH = 480;

/**
 * Returns the data about a user that the caller may see. Each type of response uses only the fields that it
 * defines.
 */
export function userCard(backend: Stores, caller: Caller, user: User) {
  const { users, relations, memberships, media, now } = backend;
  const { profile, settings } = user;
  // A blocked user can see the profile, but not how far away its owner is or when they are online.
  const isBlocked = relations.blocks.has(user.id, caller.userId);
  const hiddenLocation = isSettingOn(backend, user, 'hiddenLocation') || isBlocked;
  const hiddenOnline = isSettingOn(backend, user, 'hiddenOnline') || isBlocked;
  const seen = users.presence(user.id);
  const online = isOnline(backend, user) && !isBlocked;
  const here = user.id === caller.userId ? undefined : caller.position;
  const nearest = here && nearestVisible(backend, user, here);
  return {
    userId: user.id,
    imUid: imUidOf(user.id),
    imName: profile.nickname,
    nickname: profile.nickname,
    avatar: media.urlOf(profile.avatar, caller.userId, AVATAR_WIDTH),
    intro: profile.intro,
    age: ageOn(profile.birthday, now()),
    height: profile.height,
    weight: profile.weight,
    role: profile.role as number,
    bodyType: profile.bodyType as number,
    vipLevel: memberships.levelOf(user.id),
    showVip: settings.showVip,
    isVerified: isVerified(user),
    isInvalid: isDeleted(user),
    isFollowing: relations.follows.has(caller.userId, user.id),
    isFollower: relations.follows.has(user.id, caller.userId),
    remark: relations.remark(caller.userId, user.id),
    // Empty if the user or the caller doesn't share their position.
    distance: nearest && !hiddenLocation ? distanceLabel(nearest.km) : '',
    shadowNumber: nearest?.pin ?? 0,
    hiddenLocation,
    hiddenOnline,
    onlineTime: seen && !hiddenOnline ? onlineLabel(seen.at, now(), caller.language) : '',
    // `isOnline` and `isActive` mean the same: response types use different names.
    isOnline: online,
    isActive: online,
  };
}

/**
 * The VIP level that others see, or 0 if the user hides it. Use this in responses that have no `showVip`
 * field.
 */
export const visibleVipLevel = ({ memberships }: Stores, { id, settings }: User): number =>
  settings.showVip ? memberships.levelOf(id) : 0;

/**
 * Whether `word` occurs in the user's nickname or in the caller's alias for them. Pass the search text
 * through `foldForSearch` first.
 */
export function matchesName({ relations }: Stores, { userId }: Caller, user: User, word: string): boolean {
  const names = [user.profile.nickname, relations.remark(userId, user.id)];
  return names.some((name) => foldForSearch(name).includes(word));
}

/**
 * The name of the region from which a user was last online. Profiles, posts and comments show it. It is found
 * by the user's position, because all users have the IP address of this computer.
 */
export function ipRegionOf({ users }: Stores, userId: number): string {
  const presence = users.presence(userId);
  return (presence && cityAt(presence.lat, presence.lng)?.region) ?? '';
}

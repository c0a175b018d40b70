import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { foldForSearch } from '@/ui_kit/text/foldForSearch';
import { isSettingOn } from '../accounts/switches';
import { imUidOf, type User } from '../accounts/users';
import { distanceLabel, ONLINE_PERIOD_MS, onlineLabel } from '../formatting';
import type { Caller } from '../gateway/authentication';
import { cityAt } from '../places/regions';
import type { Stores } from '../stores';
import { nearestVisible } from './visiblePosition';

/** The width of avatars in lists, on phones with the highest resolution. */
const AVATAR_WIDTH = 480;

/**
 * The data about a user that the caller may see. All lists of users consist of these cards. The response
 * messages have different fields, but use the same names for the same data, so each message takes the fields
 * that it has.
 */
export function personCard(backend: Stores, caller: Caller, user: User) {
  const { users, relations, memberships, media, now } = backend;
  const { profile, settings } = user;
  // A blocked user can see the profile, but neither the distance nor when its owner is online.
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
    isOnline: online,
    isActive: online,
  };
}

/** The VIP level that others see: 0 if the user hides it. For response messages without a `showVip` field. */
export const visibleVipLevel = ({ memberships }: Stores, { id, settings }: User): number =>
  settings.showVip ? memberships.levelOf(id) : 0;

/** Whether a word from `foldForSearch` occurs in the user's nickname or in the caller's alias for them. */
export function matchesName({ relations }: Stores, { userId }: Caller, user: User, word: string): boolean {
  const names = [user.profile.nickname, relations.remark(userId, user.id)];
  return names.some((name) => foldForSearch(name).includes(word));
}

/** A face check is only valid for the avatar that was checked. */
export const faceStatusOf = ({ faceStatus, checkedAvatar, profile }: User): FaceAuthStatus =>
  checkedAvatar === profile.avatar ? faceStatus : FaceAuthStatus.FaceAuthStatus_UnVerified;

export const isVerified = (user: User) => faceStatusOf(user) === FaceAuthStatus.FaceAuthStatus_Success;

/** Whether a user is online and doesn't hide it. */
export function isOnline(stores: Stores, user: User): boolean {
  const seen = stores.users.presence(user.id);
  return (
    seen !== undefined &&
    stores.now() - seen.at < ONLINE_PERIOD_MS &&
    !isSettingOn(stores, user, 'hiddenOnline')
  );
}

/** The app removes deleted users and their chats from its lists. Banned users stay, as a ban can end. */
export const isDeleted = (user: User): boolean => user.deletedAt !== undefined;

/** Whether others can find a user. Banned users are hidden, but keep all their data. */
export const isReachable = ({ bans }: Stores, user: User): boolean =>
  !isDeleted(user) && !bans.of(user.id, 'account');

/** The name of the region from which a user was last online. Profiles, posts and comments show it. */
export function ipRegionOf({ users }: Stores, userId: number): string {
  const presence = users.presence(userId);
  return (presence && cityAt(presence.lat, presence.lng)?.region) ?? '';
}

export function ageOn(birthday: string, at: number): number {
  const [year, month, day] = birthday.split('-').map(Number);
  if (!year || !month || !day) return 0;
  const today = new Date(at);
  const before = today.getMonth() + 1 < month || (today.getMonth() + 1 === month && today.getDate() < day);
  return today.getFullYear() - year - (before ? 1 : 0);
}

/** The zodiac sign with which each month begins, and the last day of that sign. */
const signs: { lastDay: number; name: string; key: string }[] = [
  { lastDay: 19, name: '摩羯座', key: 'capricorn' },
  { lastDay: 18, name: '水瓶座', key: 'aquarius' },
  { lastDay: 20, name: '双鱼座', key: 'pisces' },
  { lastDay: 19, name: '白羊座', key: 'aries' },
  { lastDay: 20, name: '金牛座', key: 'taurus' },
  { lastDay: 21, name: '双子座', key: 'gemini' },
  { lastDay: 22, name: '巨蟹座', key: 'cancer' },
  { lastDay: 22, name: '狮子座', key: 'leo' },
  { lastDay: 22, name: '处女座', key: 'virgo' },
  { lastDay: 23, name: '天秤座', key: 'libra' },
  { lastDay: 22, name: '天蝎座', key: 'scorpio' },
  { lastDay: 21, name: '射手座', key: 'sagittarius' },
];

/** The Chinese name of the zodiac sign, for profiles, and the key that search filters use. */
export function zodiacOf(birthday: string): { name: string; key: string } {
  const [, month, day] = birthday.split('-').map(Number);
  const firstSign = month ? signs[month - 1] : undefined;
  if (!firstSign || !month || !day) return { name: '', key: '' };
  const { name, key } = day <= firstSign.lastDay ? firstSign : signs[month % 12]!;
  return { name, key };
}

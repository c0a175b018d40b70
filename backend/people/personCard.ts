import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { foldForSearch } from '@/ui_kit/text/foldForSearch';
import { isSettingOn } from '../accounts/switches';
import { imUidOf, type User } from '../accounts/users';
import { distanceLabel, onlineLabel, onlinePeriod } from '../formatting';
import type { Caller } from '../gateway/authentication';
import type { Stores } from '../stores';
import { nearestVisible } from './visiblePosition';

/** As wide as lists show faces on the sharpest phones. */
const avatarWidth = 480;

/**
 * What one user may see of another, under the names that the messages of all packages share. Every list of
 * people is made of these cards; a message takes the fields that it has.
 */
export function personCard(backend: Stores, caller: Caller, user: User) {
  const { users, relations, memberships, media, now } = backend;
  const { profile, settings } = user;
  // Whoever is blocked sees the page, but not where and when its owner is about.
  const isShutOut = relations.blocks.has(user.id, caller.userId);
  const hiddenLocation = isSettingOn(backend, user, 'hiddenLocation') || isShutOut;
  const hiddenOnline = isSettingOn(backend, user, 'hiddenOnline') || isShutOut;
  const seen = users.presence(user.id);
  const online = isOnline(backend, user) && !isShutOut;
  const here = user.id === caller.userId ? undefined : caller.position;
  const sight = here && nearestVisible(backend, user, here);
  return {
    userId: user.id,
    imUid: imUidOf(user.id),
    imName: profile.nickname,
    nickname: profile.nickname,
    avatar: media.address(profile.avatar, caller.userId, avatarWidth),
    intro: profile.intro,
    age: ageOn(profile.birthday, now()),
    height: profile.height,
    weight: profile.weight,
    role: profile.role as number,
    bodyType: profile.bodyType as number,
    vipLevel: memberships.levelOf(user.id),
    showVip: settings.showVip,
    isVerified: isVerified(user),
    isInvalid: hasEnded(user),
    isFollowing: relations.follows.has(caller.userId, user.id),
    isFollower: relations.follows.has(user.id, caller.userId),
    remark: relations.remark(caller.userId, user.id),
    // Empty when either doesn't show a position.
    distance: sight && !hiddenLocation ? distanceLabel(sight.km) : '',
    shadowNumber: sight?.pin ?? 0,
    hiddenLocation,
    hiddenOnline,
    onlineTime: seen && !hiddenOnline ? onlineLabel(seen.at, now(), caller.language) : '',
    isOnline: online,
    isActive: online,
  };
}

/** The membership of which others may know, for what can't say that somebody hides it. */
export const shownLevel = ({ memberships }: Stores, { id, settings }: User): number =>
  settings.showVip ? memberships.levelOf(id) : 0;

/** Whether the user's nickname or the caller's alias for them contains a word that went through `foldForSearch`. */
export function isCalled({ relations }: Stores, { userId }: Caller, user: User, word: string): boolean {
  const names = [user.profile.nickname, relations.remark(userId, user.id)];
  return names.some((name) => foldForSearch(name).includes(word));
}

/** A check vouches for the picture that it saw, not for the next one. */
export const faceStatusOf = ({ faceStatus, checkedAvatar, profile }: User): FaceAuthStatus =>
  checkedAvatar === profile.avatar ? faceStatus : FaceAuthStatus.FaceAuthStatus_UnVerified;

export const isVerified = (user: User) => faceStatusOf(user) === FaceAuthStatus.FaceAuthStatus_Success;

/** As far as he lets others know. */
export function isOnline(stores: Stores, user: User): boolean {
  const seen = stores.users.presence(user.id);
  return (
    seen !== undefined && stores.now() - seen.at < onlinePeriod && !isSettingOn(stores, user, 'hiddenOnline')
  );
}

/** For good. Clients take such people off their lists, with their chats: a ban is no reason for that, it may end. */
export const hasEnded = (user: User): boolean => user.deletedAt !== undefined;

/** Whether others can come across somebody: who is shut out for a while doesn't show, and keeps all that he has. */
export const isReachable = ({ bans }: Stores, user: User): boolean =>
  !hasEnded(user) && !bans.of(user.id, 'account');

export function ageOn(birthday: string, at: number): number {
  const [year, month, day] = birthday.split('-').map(Number);
  if (!year || !month || !day) return 0;
  const today = new Date(at);
  const before = today.getMonth() + 1 < month || (today.getMonth() + 1 === month && today.getDate() < day);
  return today.getFullYear() - year - (before ? 1 : 0);
}

/** Each sign's last day, month by month from January. */
const signs: [lastDay: number, name: string, key: string][] = [
  [19, '摩羯座', 'capricorn'],
  [18, '水瓶座', 'aquarius'],
  [20, '双鱼座', 'pisces'],
  [19, '白羊座', 'aries'],
  [20, '金牛座', 'taurus'],
  [21, '双子座', 'gemini'],
  [22, '巨蟹座', 'cancer'],
  [22, '狮子座', 'leo'],
  [22, '处女座', 'virgo'],
  [23, '天秤座', 'libra'],
  [22, '天蝎座', 'scorpio'],
  [21, '射手座', 'sagittarius'],
];

/** The sign of a birthday: its Chinese name, which profiles show, and the key that filters send. */
export function zodiacOf(birthday: string): { name: string; key: string } {
  const [, month, day] = birthday.split('-').map(Number);
  const sign = month && day ? signs[month - 1] : undefined;
  if (!sign || !month || !day) return { name: '', key: '' };
  const [, name, key] = day <= sign[0] ? sign : signs[month % 12]!;
  return { name, key };
}

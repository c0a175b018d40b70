import { FaceAuthStatus, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { isSettingOn } from '../accounts/switches';
import { SERVICE_USER_ID, SYSTEM_USER_ID, type User } from '../accounts/users';
import { ONLINE_PERIOD_MS } from '../formatting';
import type { Stores } from '../stores';

/**
 * Returns `NormalUser` if the user can use the app. Otherwise, returns why the account is closed, or the
 * first missing step of the registration.
 */
export function statusOf({ bans }: Stores, user: User): UserStatus {
  if (bans.of(user.id, 'account')) return UserStatus.FrozenUser;
  if (isDeleted(user)) return UserStatus.DeactivatedUser;
  if (!user.phone) return UserStatus.UnsetPhoneNumber;
  if (!user.password) return UserStatus.UnsetPassword;
  if (!user.profileComplete) return UserStatus.UnsetRequiredProfile;
  return UserStatus.NormalUser;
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

/**
 * Deleted users disappear from the app's lists and chats. Banned users don't count as deleted, because a ban
 * can end.
 */
export const isDeleted = (user: User): boolean => user.deletedAt !== undefined;

/** Whether others can see a user. Banned users are hidden, but keep all their data. */
export const isReachable = ({ bans }: Stores, user: User): boolean =>
  !isDeleted(user) && !bans.of(user.id, 'account');

/** Whether a user can appear in the searcher's lists, on their map and in search results. */
export const isFindable = (stores: Stores, searcher: number, user: User): boolean =>
  ![searcher, SERVICE_USER_ID, SYSTEM_USER_ID].includes(user.id) &&
  user.profileComplete &&
  isReachable(stores, user) &&
  !stores.relations.eitherBlocks(searcher, user.id);

import type { HandlerContext, ServiceImpl } from '@connectrpc/connect';
import type { User } from '@/api/schema/gen/user/v1/user_pb';
import type { User as Account, Profile } from '../accounts/users';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { invalidArgument, permissionDenied, resourceExhausted } from '../gateway/errors';
import { ageOn, isDate } from './birthday';
import { contactCards, isContactKind } from './contactCards';
import { checkNickname } from './nickname';
import { statusOf } from './userStatus';

const MAX_ALBUM_PHOTOS = { member: 12, other: 6 };
const MIN_AGE = 18;
const MAX_AGE = 120;

/** The methods of the user service that change the caller's profile. */
export function profileEditing(backend: Backend): Partial<ServiceImpl<typeof User>> {
  const { users, media, memberships, bans, now } = backend;

  /** Returns the caller's account. Throws an error if they are banned from changing their profile. */
  const findEditableUser = (context: HandlerContext): Account => {
    const { userId } = callerOf(context);
    const ban = bans.of(userId, 'profile');
    if (ban)
      throw permissionDenied(`由于${ban.reason}，资料修改功能受限`, `Editing is restricted: ${ban.reason}`);
    return users.getExisting(userId);
  };

  const checkBirthday = (birthday: string): string => {
    const age = isDate(birthday) ? ageOn(birthday, now()) : 0;
    if (age < MIN_AGE || age > MAX_AGE)
      throw invalidArgument('需年满18周岁才能使用', 'You must be 18 or older');
    return birthday;
  };

  /**
   * Saves a changed profile. When the avatar changes, hides the previous one from others, but remembers it:
   * the previous avatar returns if a reviewer rejects the new one.
   */
  const saveProfile = (
    { id, profile: old }: Account,
    changes: Partial<Profile> & Pick<Profile, 'avatar'>,
  ): void => {
    users.patchProfile(id, changes);
    if (changes.avatar === old.avatar) return;
    if (media.isApproved(old.avatar)) users.patch(id, { approvedAvatar: old.avatar });
    media.restrict([old.avatar]);
  };

  return {
    initProfile({ avatar, nickname, birthday, isFace }, context) {
      const user = findEditableUser(context);
      saveProfile(user, {
        avatar: media.claim(avatar, user.id),
        nickname: checkNickname(nickname),
        birthday: checkBirthday(birthday),
        isFace,
      });
      return { status: statusOf(backend, users.patch(user.id, { profileComplete: true })) };
    },

    updateInfo(request, context) {
      const user = findEditableUser(context);
      const { id, profile } = user;
      const { $typeName, $unknown, ...fields } = request;
      const isNewName = fields.nickname !== profile.nickname;
      const isNewBirthday = fields.birthday !== profile.birthday;
      saveProfile(user, {
        ...fields,
        // Check only values that have changed, because the stored ones may not meet newer rules.
        nickname: isNewName ? checkNickname(fields.nickname) : profile.nickname,
        birthday: isNewBirthday ? checkBirthday(fields.birthday) : profile.birthday,
        avatar: media.claim(fields.avatar, id),
        backgroundImage: media.claim(fields.backgroundImage, id),
        // The app changes the private album only with `updateAlbum`.
        privateAlbum: profile.privateAlbum,
      });
      return {};
    },

    updateBackground({ backgroundImage }, context) {
      const { id } = findEditableUser(context);
      users.patchProfile(id, { backgroundImage: media.claim(backgroundImage, id) });
      return {};
    },

    updateAlbum({ privateAlbum }, context) {
      const { id, profile } = findEditableUser(context);
      const limit = memberships.levelOf(id) > 0 ? MAX_ALBUM_PHOTOS.member : MAX_ALBUM_PHOTOS.other;
      // Users whose membership has ended can keep an album that exceeds the limit.
      if (privateAlbum.length > Math.max(limit, profile.privateAlbum.length))
        throw resourceExhausted(`相册最多${limit}张照片`, `Your album can hold up to ${limit} photos`);
      const paths = privateAlbum.map((reference) => media.claim(reference, id));
      media.restrict(paths);
      users.patchProfile(id, { privateAlbum: paths });
      return {};
    },

    getUserContact(_, context) {
      const { userId, language } = callerOf(context);
      return { contacts: contactCards(users.getExisting(userId).contacts, language) };
    },

    updateUserContact({ contacts }, context) {
      const { userId } = callerOf(context);
      const stored = { ...users.getExisting(userId).contacts };
      for (const { type, value } of contacts) if (isContactKind(type)) stored[type] = value;
      users.patch(userId, { contacts: stored });
      return {};
    },
  };
}

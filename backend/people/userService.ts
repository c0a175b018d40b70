import type { ServiceImpl } from '@connectrpc/connect';
import type { User } from '@/api/schema/gen/user/v1/user_pb';
import { isSystemAccount } from '@/im/client/systemAccounts';
import { accountMethods } from '../accounts/accountMethods';
import { statusOf } from '../accounts/loginService';
import { isSettingOn } from '../accounts/switches';
import { type User as Account, imUidOf, userIdOf } from '../accounts/users';
import type { Backend } from '../backend';
import { hour } from '../clock';
import { dateText } from '../formatting';
import { type Caller, callerOf } from '../gateway/authentication';
import { invalidArgument, notFound, permissionDenied, resourceExhausted } from '../gateway/errors';
import { presentFields } from '../gateway/presentFields';
import { RateLimiter } from '../gateway/rateLimiter';
import { systemNames } from '../im/systemNames';
import { likesReceived } from '../notices/noticeServices';
import { cityAt } from '../places/regions';
import { sharedPageUrl } from '../web/sharedPages';
import { mayOpenAlbum } from './albumPermissionService';
import { contactCards, isContactKind } from './contactCards';
import { checkNickname } from './nickname';
import { ageOn, isDeleted, isVerified, personCard, zodiacOf } from './personCard';

const MAX_ALBUM_PHOTOS = { member: 12, other: 6 };

const unknownUser = () => notFound('该用户不存在', 'User not found');

/** The caller's own profile, and the profiles of others. */
export function userService(backend: Backend): Partial<ServiceImpl<typeof User>> {
  const { users, media, memberships, relations, now } = backend;

  /** Stops programs that read all profiles by requesting one id after the other. No user reads so many. */
  const profileLimiter = new RateLimiter(now, 500, hour);

  /** Limits how many names a user can read. A new phone loads the names of everybody in the user's chats. */
  const nameLimiter = new RateLimiter(now, 10_000, hour);

  const countView = (limiter: RateLimiter, { userId }: Caller) => {
    const name = String(userId);
    if (!limiter.allows(name))
      throw resourceExhausted('浏览太频繁，请稍后再试', 'You’ve viewed too many profiles. Try again later');
    limiter.count(name);
  };

  /** Returns the caller's account. Throws an error if they may not change their profile. */
  const findEditable = (caller: Caller) => {
    const ban = backend.bans.of(caller.userId, 'profile');
    if (ban)
      throw permissionDenied(`由于${ban.reason}，资料修改功能受限`, `Editing is restricted: ${ban.reason}`);
    return users.get(caller.userId)!;
  };

  /** Throws an error if the birthday isn't valid, or the user isn't an adult. */
  const checkBirthday = (birthday: string) => {
    const age = /^\d{4}-\d{2}-\d{2}$/.test(birthday) ? ageOn(birthday, now()) : 0;
    if (age < 18 || age > 120) throw invalidArgument('需年满18周岁才能使用', 'You must be 18 or older');
    return birthday;
  };

  /** Keeps the old avatar, in case the new one is rejected. In the meantime, others can't open the old one. */
  const keepOldAvatar = ({ id, profile }: Account) => {
    if (media.isApproved(profile.avatar)) users.patch(id, { approvedAvatar: profile.avatar });
    media.restrict([profile.avatar]);
  };

  return {
    ...accountMethods(backend),

    getProfile(_, context) {
      const { userId } = callerOf(context);
      const user = users.get(userId)!;
      return {
        userId,
        avatar: media.urlOf(user.profile.avatar, userId),
        nickname: user.profile.nickname,
        phone: user.phone,
        status: statusOf(backend, user),
        registerDate: dateText(user.registeredAt),
        imName: user.profile.nickname,
        vipLevel: memberships.levelOf(userId),
        isVerified: isVerified(user),
        showVip: user.settings.showVip,
        shadowCount: backend.pins.countOf(userId),
        imUid: imUidOf(userId),
        wimUid: imUidOf(userId),
      };
    },

    getInfo(_, context) {
      const { userId } = callerOf(context);
      const { profile, settings } = users.get(userId)!;
      return {
        ...profile,
        avatar: media.urlOf(profile.avatar, userId),
        backgroundImage: media.urlOf(profile.backgroundImage, userId),
        privateAlbum: profile.privateAlbum.map((path) => media.urlOf(path, userId)),
        zodiac: zodiacOf(profile.birthday).name,
        openPrivateAlbum: settings.openPrivateAlbum,
      };
    },

    initProfile({ avatar, nickname, birthday, isFace }, context) {
      const { userId } = callerOf(context);
      users.patchProfile(userId, {
        avatar: media.claim(avatar, userId),
        nickname: checkNickname(nickname),
        birthday: checkBirthday(birthday),
        isFace,
      });
      return { status: statusOf(backend, users.patch(userId, { profileComplete: true })) };
    },

    initComplete({ Lat, Lng }, context) {
      users.setPresence(callerOf(context).userId, now(), { lat: Lat, lng: Lng });
      return { ok: true };
    },

    firstSyncUserInfo({ Lat, Lng }, context) {
      users.setPresence(callerOf(context).userId, now(), { lat: Lat, lng: Lng });
      return {};
    },

    updateInfo(request, context) {
      const caller = callerOf(context);
      const user = findEditable(caller);
      const { profile } = user;
      const avatar = media.claim(request.avatar, caller.userId);
      // The app changes the private album only with `updateAlbum`.
      const { $typeName, $unknown, ...changes } = request;
      users.patchProfile(caller.userId, {
        ...changes,
        nickname: changes.nickname === profile.nickname ? profile.nickname : checkNickname(changes.nickname),
        birthday: changes.birthday === profile.birthday ? profile.birthday : checkBirthday(changes.birthday),
        avatar,
        backgroundImage: media.claim(changes.backgroundImage, caller.userId),
        privateAlbum: profile.privateAlbum,
      });
      if (avatar !== profile.avatar) keepOldAvatar(user);
      return {};
    },

    updateBackground({ backgroundImage }, context) {
      const caller = callerOf(context);
      findEditable(caller);
      users.patchProfile(caller.userId, { backgroundImage: media.claim(backgroundImage, caller.userId) });
      return {};
    },

    updateAlbum({ privateAlbum }, context) {
      const caller = callerOf(context);
      findEditable(caller);
      const most = MAX_ALBUM_PHOTOS[memberships.levelOf(caller.userId) > 0 ? 'member' : 'other'];
      // An album from an earlier membership may keep its size.
      if (privateAlbum.length > Math.max(most, users.get(caller.userId)!.profile.privateAlbum.length))
        throw resourceExhausted(`相册最多${most}张照片`, `Your album can hold up to ${most} photos`);
      const paths = privateAlbum.map((reference) => media.claim(reference, caller.userId));
      media.restrict(paths);
      users.patchProfile(caller.userId, { privateAlbum: paths });
      return {};
    },

    getHomepage({ sourceId, shadowNumber = 0 }, context) {
      const caller = callerOf(context);
      const user = users.get(sourceId);
      if (!user || isDeleted(user)) throw unknownUser();
      if (sourceId !== caller.userId) countView(profileLimiter, caller);
      backend.visits.record(caller.userId, user.id, shadowNumber > 0);
      const { profile, settings } = user;
      const isAlbumOpen = mayOpenAlbum(backend, caller.userId, user);
      const isBlocked = relations.blocks.has(user.id, caller.userId);
      const seen = isBlocked ? undefined : users.presence(user.id);
      return {
        ...personCard(backend, caller, user),
        ...profile,
        avatar: media.urlOf(profile.avatar, caller.userId),
        backgroundImage: media.urlOf(profile.backgroundImage, caller.userId),
        privateAlbum: profile.privateAlbum.map((path) =>
          isAlbumOpen ? media.urlOf(path, caller.userId) : media.blurredUrlOf(path),
        ),
        openPrivateAlbum: settings.openPrivateAlbum,
        albumPermission: relations.albumGrants.has(user.id, caller.userId),
        allowedAlbumPermission: relations.albumGrants.has(caller.userId, user.id),
        zodiac: zodiacOf(profile.birthday).name,
        registerDate: dateText(user.registeredAt),
        status: statusOf(backend, user),
        isBlocking: relations.blocks.has(caller.userId, user.id),
        isBlocked,
        likedCount: likesReceived(backend, user.id).length,
        hiddenLikingList: settings.HiddenLikingList,
        preventSaveAvatarAlbum: isSettingOn(backend, user, 'preventSaveAvatarAlbum'),
        ipRegion: (seen && cityAt(seen.lat, seen.lng)?.region) || '',
        isShadow: shadowNumber > 0,
        shadowNumber,
      };
    },

    shareUser({ sourceId }, context) {
      const caller = callerOf(context);
      const user = users.get(sourceId);
      if (!user || isDeleted(user)) throw unknownUser();
      countView(profileLimiter, caller);
      const { nickname, intro, avatar } = user.profile;
      const zh = caller.language === 'zh';
      return {
        subject: zh ? `${nickname}在 Quon，来认识一下` : `Meet ${nickname} on Quon`,
        content: intro || (zh ? '看看TA最近在做什么' : 'See what they are up to'),
        image: media.urlOf(avatar, caller.userId),
        url: sharedPageUrl(media, 'user', user.id),
      };
    },

    reportUser(request, context) {
      backend.reviews.report('user', callerOf(context).userId, presentFields(request));
      return {};
    },

    getMetaByImUids({ imUids }, context) {
      const caller = callerOf(context);
      const cards = imUids.map((uid) => {
        if (isSystemAccount(uid)) return [uid, { nickname: systemNames[uid] }];
        countView(nameLimiter, caller);
        const user = users.get(userIdOf(uid) ?? 0);
        return [uid, user ? personCard(backend, caller, user) : { isInvalid: true }];
      });
      return { userMetaMap: Object.fromEntries(cards) };
    },

    getUserContact(_, context) {
      const { userId, language } = callerOf(context);
      return { contacts: contactCards(users.get(userId)!.contacts, language) };
    },

    updateUserContact({ contacts }, context) {
      const { userId } = callerOf(context);
      const changes = contacts
        .filter(({ type }) => isContactKind(type))
        .map(({ type, value }) => [type, value]);
      users.patch(userId, { contacts: { ...users.get(userId)!.contacts, ...Object.fromEntries(changes) } });
      return {};
    },
  };
}

/*
 * Loads profiles, names and texts for sharing, and takes in reported positions and complaints
 * about users. Requests for another user's page go through `findUser`, which rejects missing and
 * deleted accounts, and `countView`, which charges the view to the caller's hourly allowance. Chat
 * names have an allowance of their own and never fail for a missing user. The limiters belong to
 * the object that one call of `userService` returns, so its methods share the counts.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import { isSystemAccount } from '@/api/client/systemAccounts';
import type { User } from '@/api/schema/gen/user/v1/user_pb';
import { accountMethods } from '../accounts/accountMethods';
import { isSettingOn } from '../accounts/switches';
import { type User as Account, imUidOf, userIdOf } from '../accounts/users';
import type { Backend } from '../backend';
import { HOUR } from '../clock';
import { dateText } from '../formatting';
import { type Caller, callerOf } from '../gateway/authentication';
import { notFound, resourceExhausted } from '../gateway/errors';
import { presentFields } from '../gateway/presentFields';
import { RateLimiter } from '../gateway/rateLimiter';
import { systemNames } from '../im/systemNames';
import { likesReceived } from '../notices/noticeServices';
import { sharedPageUrl } from '../web/sharedPages';
import { mayOpenAlbum } from './albumPermissionService';
import { zodiacOf } from './birthday';
import { profileEditing } from './profileEditing';
import { ipRegionOf, userCard } from './userCard';
import { isDeleted, isVerified, statusOf } from './userStatus';

/** The user service. This file contains the methods that load profiles and names. */
export function userService(backend: Backend): Partial<ServiceImpl<typeof User>> {
  const { users, media, memberships, relations, now } = backend;

  /** Stops scrapers that request all profiles by id. No real user opens this many in an hour. */
  const profileLimiter = new RateLimiter(now, 500, HOUR);

  /**
   * Limits how many names a user can load. The limit is high, because a new phone loads the names of
   * everybody in the user's chats.
   */
  const nameLimiter = new RateLimiter(now, 10_000, HOUR);

  /** Counts a loaded profile or name. Throws an error if the limit is reached. */
  const countView = (limiter: RateLimiter, { userId }: Caller) => {
    // The key is the viewer's id, so callers don't use up each other's allowance. The check comes
    // before the count, so a refused view adds nothing.
    const key = String(userId);
    if (!limiter.allows(key))
      throw resourceExhausted('浏览太频繁，请稍后再试', 'You’ve viewed too many profiles. Try again later');
    limiter.count(key);
  };

  // Gives the same error for an unknown id and for a deleted account. Banned users are still
  // found, because `isDeleted` looks only at `deletedAt`.
  const findUser = (userId: number): Account => {
    const user = users.get(userId);
    if (!user || isDeleted(user)) throw notFound('该用户不存在', 'User not found');
    return user;
  };

  /** The URLs of a user's private album. Callers who may not open it get blurred pictures. */
  const albumFor = ({ userId }: Caller, owner: Account): string[] => {
    // Decided once for the whole album, so a reply has either only clear or only blurred pictures,
    // in the stored order.
    const isOpen = mayOpenAlbum(backend, userId, owner);
    return owner.profile.privateAlbum.map((path) =>
      isOpen ? media.urlOf(path, userId) : media.blurredUrlOf(path),
    );
  };

  // If two of these parts define a method with the same name, the later one wins, so the methods
  // below take precedence over the two spreads.
  return {
    ...accountMethods(backend),
    ...profileEditing(backend),

    getProfile(_, context) {
      // The reply contains the phone number, so the id must come from the context and not from the
      // request.
      const { userId } = callerOf(context);
      const user = users.getExisting(userId);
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
      const { profile, settings } = users.getExisting(userId);
      // The stored profile holds media paths. The fields below must come after the spread, because
      // they replace those paths with URLs. The owner's own album is never blurred.
      return {
        ...profile,
        avatar: media.urlOf(profile.avatar, userId),
        backgroundImage: media.urlOf(profile.backgroundImage, userId),
        privateAlbum: profile.privateAlbum.map((path) => media.urlOf(path, userId)),
        zodiac: zodiacOf(profile.birthday).name,
        openPrivateAlbum: settings.openPrivateAlbum,
      };
    },

    initComplete({ Lat, Lng }, context) {
      // Saves the position together with the current time. `isOnline` reads that time, so this
      // also makes the caller appear online, unless they hide it.
      users.setPresence(callerOf(context).userId, now(), { lat: Lat, lng: Lng });
      return { ok: true };
    },

    firstSyncUserInfo({ Lat, Lng }, context) {
      users.setPresence(callerOf(context).userId, now(), { lat: Lat, lng: Lng });
      return {};
    },

    getHomepage({ sourceId, shadowNumber = 0 }, context) {
      const caller = callerOf(context);
      const user = findUser(sourceId);
      // Opening one's own profile is free. The count comes before `record`, so a view refused by
      // the limit leaves no visit behind.
      if (sourceId !== caller.userId) countView(profileLimiter, caller);
      // A `shadowNumber` above 0 means that the profile was opened through one of the user's pins,
      // and 0 that it wasn't.
      backend.visits.record(caller.userId, user.id, shadowNumber > 0);
      const { profile, settings } = user;
      // A block doesn't close the page. It empties the region here, and `userCard` leaves out the
      // distance and the online status. `isBlocking` below is the opposite direction, in which the
      // caller blocks the user.
      const isBlocked = relations.blocks.has(user.id, caller.userId);
      // The order matters: `...profile` overwrites the card's avatar URL with a stored path, so
      // `avatar` must be set again after it. The last `shadowNumber` also replaces the card's: if
      // pin 2 is nearest but the page was opened through pin 1, the reply says 1.
      // `albumPermission` is what the owner granted the caller, and `allowedAlbumPermission` the
      // reverse.
      return {
        ...userCard(backend, caller, user),
        ...profile,
        avatar: media.urlOf(profile.avatar, caller.userId),
        backgroundImage: media.urlOf(profile.backgroundImage, caller.userId),
        privateAlbum: albumFor(caller, user),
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
        ipRegion: isBlocked ? '' : ipRegionOf(backend, user.id),
        isShadow: shadowNumber > 0,
        shadowNumber,
      };
    },

    shareUser({ sourceId }, context) {
      const caller = callerOf(context);
      const user = findUser(sourceId);
      // Uses the same allowance as `getHomepage`: 300 opened and 200 shared profiles make up the
      // 500. Sharing one's own profile counts too.
      countView(profileLimiter, caller);
      const { nickname, intro, avatar } = user.profile;
      // Every language other than `zh` gets the English text.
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
      // System accounts are answered from a fixed table and cost nothing. Other uids are counted
      // before the lookup, so unknown ones count as well. If the limit is reached halfway, the
      // error ends the whole request and no names are returned.
      const cards = imUids.map((uid) => {
        if (isSystemAccount(uid)) return [uid, { nickname: systemNames[uid] }];
        countView(nameLimiter, caller);
        const user = users.get(userIdOf(uid) ?? 0);
        // Unlike `findUser`, this returns a card for deleted users too, with `isInvalid` set.
        return [uid, user ? userCard(backend, caller, user) : { isInvalid: true }];
      });
      // The map is keyed by uid, so a uid that was requested twice appears once, although it was
      // counted twice.
      return { userMetaMap: Object.fromEntries(cards) };
    },
  };
}

/*
 * Answers the searches for users: nearby, by city, by name and by hashtag. Each one starts with
 * `findableUsers`, narrows and sorts that list, cuts out a page and only then builds the cards, so
 * cards are made just for users who are returned. The city searches share `usersIn`, whose order
 * by last activity the later steps build on.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Search } from '@/api/schema/gen/search/v1/search_pb';
import { parseRichText } from '@/ui_kit/richtext/parseRichText';
import { foldForSearch } from '@/ui_kit/text/foldForSearch';
import { isSettingOn } from '../accounts/switches';
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { type Caller, callerOf } from '../gateway/authentication';
import { pageByNumber, pageOf } from '../gateway/pagination';
import { matchesName, userCard } from '../people/userCard';
import { isFindable, isOnline, isVerified } from '../people/userStatus';
import { nearestVisible, visiblePins } from '../people/visiblePosition';
import { ALL_REGIONS, cityAt, type Position, unknownPosition } from '../places/regions';
import { maySee } from '../posts/permissions';
import { callerWithPositionFrom } from './callerWithPositionFrom';
import { matchesFilter } from './userFilter';

const MAX_ACTIVE_USERS = 20;

type UserMethods =
  | 'queryNearbyUser'
  | 'queryUserByCode'
  | 'queryActiveUserByCode'
  | 'searchUserByKeyword'
  | 'queryUsersByTags';

export function userMethods(backend: Backend): Pick<ServiceImpl<typeof Search>, UserMethods> {
  const { users, posts } = backend;

  const cards = (caller: Caller, found: User[]) => found.map((user) => userCard(backend, caller, user));

  // Returns 0 for users who hide their online status, as for users without a known presence. They
  // sort last, so their place in a list doesn't tell when they were active.
  const lastSeen = (user: User) =>
    isSettingOn(backend, user, 'hiddenOnline') ? 0 : (users.presence(user.id)?.at ?? 0);

  /**
   * Returns the users who are in a region or have a pin (an extra position) there. The most recently active
   * users come first.
   */
  const usersIn = (caller: Caller, adminCode: string) => {
    // `ALL_REGIONS` is checked before the coordinates, so it also matches users whose position is
    // unknown.
    const isThere = ({ lat, lng }: Position) =>
      adminCode === ALL_REGIONS || cityAt(lat, lng)?.adminCode === adminCode;
    const isIn = (user: User) =>
      [users.presence(user.id) ?? unknownPosition, ...visiblePins(backend, user)].some(isThere);
    return findableUsers(backend, caller)
      .filter((user) => !user.settings.hiddenIncity && isIn(user))
      .sort((a, b) => lastSeen(b) - lastSeen(a));
  };

  return {
    queryNearbyUser(request, context) {
      const caller = callerWithPositionFrom(request, context);
      const { position } = caller;
      // Users without a visible position, or all users if the caller has none, get an infinite
      // distance and come last. Equal distances are handled separately because Infinity - Infinity
      // is NaN, which can't be used for sorting.
      const found = findableUsers(backend, caller)
        .filter((user) => !user.settings.hiddenNearby && matchesFilter(backend, request, user))
        .map((user) => ({
          user,
          km: (position && nearestVisible(backend, user, position)?.km) ?? Number.POSITIVE_INFINITY,
        }))
        .sort((a, b) => (a.km === b.km ? lastSeen(b.user) - lastSeen(a.user) : a.km - b.km));
      const page = pageByNumber(found, request).map(({ user }) => user);
      return { list: cards(caller, page) };
    },

    queryUserByCode(request, context) {
      const caller = callerWithPositionFrom(request, context);
      const found = usersIn(caller, request.adminCode).filter((user) =>
        matchesFilter(backend, request, user),
      );
      // The cursor is a `lastSeen` value, so the list must still be in the order that `usersIn`
      // gave it. Filtering keeps that order.
      const page = pageOf(found, lastSeen, request.cursor, request.pageSize);
      return { total: found.length, list: cards(caller, page.list), cursor: page.last };
    },

    // Verified users come first, because the app promises them priority.
    queryActiveUserByCode({ adminCode }, context) {
      const caller = callerOf(context);
      // Sorting is stable, so the most recently active users stay first among the verified and
      // among the others. The list is cut afterwards, so that verified users aren't lost behind
      // more recent ones.
      const found = usersIn(caller, adminCode)
        .filter((user) => isOnline(backend, user))
        .sort((a, b) => Number(isVerified(b)) - Number(isVerified(a)));
      return { list: cards(caller, found.slice(0, MAX_ACTIVE_USERS)) };
    },

    searchUserByKeyword(request, context) {
      const caller = callerWithPositionFrom(request, context);
      // A keyword of only spaces becomes empty and finds nobody. An ID has to match completely:
      // "12" doesn't find user 123.
      const word = foldForSearch(request.keyword.trim());
      const found = findableUsers(backend, caller).filter(
        (user) => word !== '' && (matchesName(backend, caller, user, word) || String(user.id) === word),
      );
      const list = cards(caller, pageByNumber(found, request));
      // With 31 matches and 15 per page, page 2 gives 31 > 30 and so page 3 comes next. On page 3,
      // 31 > 45 is false, and 0 marks the end.
      return { list, nextPage: found.length > request.page * request.pageSize ? request.page + 1 : 0 };
    },

    queryUsersByTags(request, context) {
      const caller = callerOf(context);
      const { tag } = request;
      // A post counts only if the caller may see it. Otherwise, the result would reveal what a
      // hidden post is about.
      const usesTag = (user: User) =>
        hasTopic(user.profile.intro, tag) ||
        posts.of(user.id).some((post) => hasTopic(post.content, tag) && maySee(backend, caller.userId, post));
      const found = findableUsers(backend, caller).filter(usesTag);
      return { total: found.length, list: cards(caller, pageByNumber(found, request)) };
    },
  };
}

/** Whether a text contains a topic such as "#hiking". `tag` has no "#". */
function hasTopic(text: string, tag: string): boolean {
  // Compares whole topics instead of searching the text, so "kayak" isn't found in "#kayaking".
  const pieces = parseRichText(text, { topics: true });
  return pieces.some((piece) => piece.kind === 'topic' && piece.tag.toLowerCase() === tag.toLowerCase());
}

/**
 * Goes through all users on each call and returns a new array, so callers can sort it without
 * affecting the store.
 */
export const findableUsers = (backend: Backend, { userId }: Caller): User[] =>
  [...backend.users.all.values()].filter((user) => isFindable(backend, userId, user));

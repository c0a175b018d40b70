import type { HandlerContext, ServiceImpl } from '@connectrpc/connect';
import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { type Search, SearchPlaceCategory } from '@/api/schema/gen/search/v1/search_pb';
import { parseRichText } from '@/ui_kit/richtext/parseRichText';
import { foldForSearch } from '@/ui_kit/text/foldForSearch';
import { isSettingOn } from '../accounts/switches';
import { serviceUserId, systemUserId, type User } from '../accounts/users';
import type { Backend } from '../backend';
import { dateTimeText, distanceLabel } from '../formatting';
import { type Caller, callerOf } from '../gateway/authentication';
import { pageOf } from '../gateway/pagination';
import { isHighlighted, type Sparkle } from '../payments/sparkles';
import { isOnline, isReachable, isVerified, matchesName, personCard } from '../people/personCard';
import { nearestVisible, type Point, visiblePins } from '../people/visiblePosition';
import { ALL_REGIONS, cityAt, distanceKm, isPosition, unknownPosition } from '../places/regions';
import { maySee } from '../posts/permissions';
import { matchesFilter } from './personFilter';
import { queryMap } from './searchMap';

const MAX_ACTIVE_USERS = 20;

/** Finds users and places. Most searches return pages by number, beginning with 1. */
export function searchService(backend: Backend): Partial<ServiceImpl<typeof Search>> {
  const { users, relations, clubs, posts, media, sparkles, balances } = backend;

  /** All users whom the caller can find. */
  const others = ({ userId }: Caller) =>
    [...users.all.values()].filter(
      (user) =>
        user.id !== userId &&
        user.id !== serviceUserId &&
        user.id !== systemUserId &&
        user.profileComplete &&
        isReachable(backend, user) &&
        !relations.eitherBlocks(userId, user.id),
    );

  const lastSeen = (user: User) =>
    isSettingOn(backend, user, 'hiddenOnline') ? 0 : (users.presence(user.id)?.at ?? 0);

  /** The users who are in a region, or have a pin there. Those who were online last come first. */
  const usersIn = (caller: Caller, adminCode: string) => {
    const isThere = ({ lat, lng }: Point) =>
      adminCode === ALL_REGIONS || cityAt(lat, lng)?.adminCode === adminCode;
    const isIn = (user: User) =>
      [users.presence(user.id) ?? unknownPosition, ...visiblePins(backend, user)].some(isThere);
    return others(caller)
      .filter((user) => !user.settings.hiddenIncity && isIn(user))
      .sort((a, b) => lastSeen(b) - lastSeen(a));
  };

  const cards = (caller: Caller, found: User[]) => found.map((user) => personCard(backend, caller, user));

  const sparklesFor = (caller: Caller, roles: number[] = []) =>
    sparkles.running().filter(({ userId }) => {
      const user = users.get(userId);
      const isOpen = user && isReachable(backend, user) && !relations.eitherBlocks(caller.userId, userId);
      return isOpen && (roles.length === 0 || roles.includes(user.profile.role));
    });

  /** Returns the cards of Sparkles, and counts the caller as a viewer of each. */
  const showSparkles = (caller: Caller, shown: Sparkle[]) => {
    for (const sparkle of shown) sparkles.addViewer(sparkle, caller.userId);
    return shown.map((sparkle) => ({
      ...personCard(backend, caller, users.get(sparkle.userId)!),
      isHighlighted: isHighlighted(sparkle),
    }));
  };

  return {
    queryMapHome: (request, context) =>
      queryMap(backend, callerOf(context), others(callerOf(context)), request),

    queryNearbyUser(request, context) {
      const caller = callerFrom(context, request);
      const { position } = caller;
      const found = others(caller)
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
      const caller = callerFrom(context, request);
      const found = usersIn(caller, request.adminCode).filter((user) =>
        matchesFilter(backend, request, user),
      );
      const page = pageOf(found, lastSeen, request.cursor, request.pageSize);
      return { total: found.length, list: cards(caller, page.list), cursor: page.last };
    },

    // Verified users come first, as the app promises before the face check.
    queryActiveUserByCode({ adminCode }, context) {
      const caller = callerOf(context);
      const found = usersIn(caller, adminCode)
        .filter((user) => isOnline(backend, user))
        .sort((a, b) => Number(isVerified(b)) - Number(isVerified(a)));
      return { list: cards(caller, found.slice(0, MAX_ACTIVE_USERS)) };
    },

    queryClubByCodeAndGeo(request, context) {
      const caller = callerFrom(context, request);
      const { position } = caller;
      const found = clubs
        .open()
        .filter(({ adminCode }) => request.adminCode === ALL_REGIONS || adminCode === request.adminCode)
        .map((club) => ({ club, km: position ? distanceKm(position, club) : undefined }))
        .sort((a, b) => (a.km ?? 0) - (b.km ?? 0));
      const list = pageByNumber(found, request).map(({ club, km }) => ({
        id: club.id,
        name: club.name,
        logoUrl: media.urlOf(club.logo, caller.userId, 300),
        coverUrl: media.urlOf(club.cover, caller.userId, 750),
        locationAddress: club.address,
        placeCategory: searchCategories[club.category],
        distance: km === undefined ? '' : distanceLabel(km),
        status: club.status,
      }));
      return { list };
    },

    searchUserByKeyword(request, context) {
      const caller = callerFrom(context, request);
      const word = foldForSearch(request.keyword.trim());
      const found = others(caller).filter(
        (user) => word !== '' && (matchesName(backend, caller, user, word) || String(user.id) === word),
      );
      const list = cards(caller, pageByNumber(found, request));
      return { list, nextPage: found.length > request.page * request.pageSize ? request.page + 1 : 0 };
    },

    queryUsersByTags(request, context) {
      const caller = callerOf(context);
      const wanted = request.tag.toLowerCase();
      const hasTopic = (text: string) =>
        parseRichText(text, { topics: true }).some(
          (piece) => piece.kind === 'topic' && piece.tag.toLowerCase() === wanted,
        );
      const writes = (user: User) =>
        hasTopic(user.profile.intro) ||
        posts.of(user.id).some((post) => hasTopic(post.content) && maySee(backend, caller.userId, post));
      const found = others(caller).filter(writes);
      return { total: found.length, list: cards(caller, pageByNumber(found, request)) };
    },

    getCallingList(request, context) {
      const caller = callerOf(context);
      return { list: showSparkles(caller, pageByNumber(sparklesFor(caller, request.roles), request)) };
    },

    // The app adds the caller's own Sparkle itself.
    getCallingTop5(_, context) {
      const caller = callerOf(context);
      const others = sparklesFor(caller).filter(({ userId }) => userId !== caller.userId);
      return { list: showSparkles(caller, others.slice(0, 5)) };
    },

    queryCoinFlowList({ cursor }, context) {
      const { userId, language } = callerOf(context);
      const flows = balances.flowsOf(userId);
      const page = pageOf(flows, ({ id }) => id, cursor, 20);
      const list = page.list.map((flow) => ({
        id: flow.id,
        title: flow.titles[language],
        balance: flow.amount,
        currentBalance: flow.balance,
        sign: flow.amount > 0,
        relateId: flow.relatedId,
        time: dateTimeText(flow.at),
      }));
      return { total: flows.length, list, cursor: page.last };
    },
  };
}

/** The caller, with the position where the search starts. */
function callerFrom(context: HandlerContext, { lat, lng }: { lat: number; lng: number }): Caller {
  const caller = callerOf(context);
  return isPosition({ lat, lng }) ? { ...caller, position: { lat, lng } } : caller;
}

/** The API has different categories of places for editing and for searching. */
const searchCategories: Record<PlaceCategory, SearchPlaceCategory> = {
  [PlaceCategory.UNSPECIFIED]: SearchPlaceCategory.PLACE_CATEGORY_UNSPECIFIED,
  [PlaceCategory.BAR]: SearchPlaceCategory.PLACE_CATEGORY_BAR,
  [PlaceCategory.BATH]: SearchPlaceCategory.PLACE_CATEGORY_BATH,
  [PlaceCategory.LODGING]: SearchPlaceCategory.PLACE_CATEGORY_LODGING,
  [PlaceCategory.HEALTH]: SearchPlaceCategory.PLACE_CATEGORY_SPA,
  [PlaceCategory.CULTURE]: SearchPlaceCategory.PLACE_CATEGORY_TEAHOUSE,
  [PlaceCategory.OUTDOOR]: SearchPlaceCategory.PLACE_CATEGORY_OUTDOOR,
  [PlaceCategory.LEISURE]: SearchPlaceCategory.PLACE_CATEGORY_LEISURE,
  [PlaceCategory.OTHER]: SearchPlaceCategory.PLACE_CATEGORY_UNSPECIFIED,
};

function pageByNumber<T>(items: T[], { page, pageSize }: { page: number; pageSize: number }): T[] {
  const size = Math.min(Math.max(pageSize, 1), 100);
  const start = (Math.max(page, 1) - 1) * size;
  return items.slice(start, start + size);
}

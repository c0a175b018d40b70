/*
 * Builds the handlers of the search API. The methods for users and Sparkles are merged with those
 * defined here, which answer for the map, the places of a region and the caller's coin
 * transactions. Each handler here takes the caller from the request's context, selects data from
 * the backend's stores and turns it into a reply.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { type Search, SearchPlaceCategory } from '@/api/schema/gen/search/v1/search_pb';
import type { Backend } from '../backend';
import { dateTimeText, distanceLabel } from '../formatting';
import { callerOf } from '../gateway/authentication';
import { pageByNumber, pageOf } from '../gateway/pagination';
import { pictureWidths } from '../media/media';
import { ALL_REGIONS, distanceKm } from '../places/regions';
import { callerWithPositionFrom } from './callerWithPositionFrom';
import { queryMap } from './searchMap';
import { sparkleMethods } from './sparkleMethods';
import { findableUsers, userMethods } from './userMethods';

const TRANSACTIONS_PER_PAGE = 20;

/**
 * The result is partial because Connect answers calls to methods without a handler with an
 * "unimplemented" error.
 */
export function searchService(backend: Backend): Partial<ServiceImpl<typeof Search>> {
  const { places, media, balances } = backend;

  return {
    ...userMethods(backend),
    ...sparkleMethods(backend),

    queryMapHome(request, context) {
      const caller = callerOf(context);
      // `queryMap` relies on getting only users whom this caller may find. For users, it checks
      // just the map setting, the filter and the position itself.
      return queryMap(backend, caller, findableUsers(backend, caller), request);
    },

    queryClubByCodeAndGeo(request, context) {
      const caller = callerWithPositionFrom(request, context);
      const { position } = caller;
      const found = places
        .open()
        .filter(({ adminCode }) => request.adminCode === ALL_REGIONS || adminCode === request.adminCode)
        // Without a position, there are no distances, and the places keep their order.
        .map((place) => ({ place, km: position ? distanceKm(position, place) : undefined }))
        .sort((a, b) => (a.km ?? 0) - (b.km ?? 0));
      // Paging comes after sorting, so a page continues where the previous one ended. The distance
      // is compared with `undefined` because 0 km is a real distance and must still get a label.
      const list = pageByNumber(found, request).map(({ place, km }) => ({
        id: place.id,
        name: place.name,
        logoUrl: media.urlOf(place.logo, caller.userId, pictureWidths.preview),
        coverUrl: media.urlOf(place.cover, caller.userId, pictureWidths.screen),
        locationAddress: place.address,
        placeCategory: searchCategories[place.category],
        distance: km === undefined ? '' : distanceLabel(km),
        status: place.status,
      }));
      return { list };
    },

    queryCoinFlowList({ cursor }, context) {
      const { userId, language } = callerOf(context);
      const flows = balances.flowsOf(userId);
      // Transactions are paged by their ID: the reply's cursor is sent back to get the next page.
      const page = pageOf(flows, ({ id }) => id, cursor, TRANSACTIONS_PER_PAGE);
      // `balance` in the reply is the amount of this transaction, and `currentBalance` is the
      // balance stored with it. For an amount of -30, `sign` is false.
      const list = page.list.map((flow) => ({
        id: flow.id,
        title: flow.titles[language],
        balance: flow.amount,
        currentBalance: flow.balance,
        sign: flow.amount > 0,
        time: dateTimeText(flow.at),
      }));
      // `total` counts all of the caller's transactions, not just those on this page.
      return { total: flows.length, list, cursor: page.last };
    },
  };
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

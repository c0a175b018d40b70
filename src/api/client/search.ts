import { create, type MessageInitShape } from '@bufbuild/protobuf';
import * as schema from '@/api/schema/gen/search/v1/search_pb';
import { cacheFirstPage, cacheOwnRegion, userKey } from './caching';
import { callApi } from './callApi';
import { storedPosition } from './deviceFields';

const search = schema.Search.method;

export const Search = {
  queryMapHome: (region: MapRegion & MessageInitShape<typeof schema.QueryMapHomeReqSchema>) =>
    isEmptyRegion(region)
      ? Promise.resolve(create(schema.QueryMapHomeReplySchema))
      : callApi(search.queryMapHome, { ...region, ...roundedBounds(region) }),
  queryNearbyUser: (query: MessageInitShape<typeof schema.QueryNearbyUserReqSchema>) =>
    callApi(
      search.queryNearbyUser,
      { ...query, pageSize: 30 },
      cacheFirstPage('nearby_list', query.page === 1),
    ),
  queryUserByCode: (query: MessageInitShape<typeof schema.QueryUserByCodeReqSchema>) =>
    callApi(
      search.queryUserByCode,
      query,
      cacheFirstPage(`nearby_user_list_${query.adminCode}`, !query.cursor),
    ),
  /**
   * Returns only users who have uploaded an avatar. `isHere` returns whether the signed-in user is in this
   * region: the reply is then cached.
   */
  queryActiveUserByCode: async (adminCode: string, isHere = () => false) => {
    const reply = await callApi(
      search.queryActiveUserByCode,
      { adminCode },
      cacheOwnRegion('nearby_user', isHere),
    );
    if (reply) reply.list = reply.list.filter((user) => !isDefaultAvatar(user));
    return reply;
  },
  queryClubByCodeAndGeo: (adminCode: string, page: number, pageSize: number, isHere = () => false) =>
    callApi(
      search.queryClubByCodeAndGeo,
      { adminCode, page, pageSize, ...storedPosition() },
      cacheOwnRegion('nearby_quon', isHere),
    ),
  searchUserByKeyword: (keyword: string, page: number) =>
    callApi(search.searchUserByKeyword, { keyword, page, pageSize: 15, ...storedPosition() }),
  queryUsersByTags: (page: number, tag: string) =>
    callApi(
      search.queryUsersByTags,
      { tag, page, pageSize: 20 },
      cacheFirstPage(`query_user_by_tag_${tag}`, page === 1),
    ),
  getCallingList: (page: number, roles?: schema.UserRole[]) =>
    callApi(
      search.getCallingList,
      { page, pageSize: 21, roles },
      cacheFirstPage('calling_list', page === 1 && !roles?.length),
    ),
  getCallingTop5: () => callApi(search.getCallingTop5, {}),
  queryCoinFlowList: (cursor: number) =>
    callApi(search.queryCoinFlowList, { cursor }, cacheFirstPage(userKey('_coin_flow_list'), !cursor)),
};

/**
 * Whether the avatar is the server's default picture or is still under review. Pictures under review have a
 * URL that starts with "https://oss".
 */
export const isDefaultAvatar = ({ avatar }: { avatar: string }): boolean =>
  /^https:\/\/oss|avatar\.jpg/i.test(avatar);

/**
 * The bounds of a map in degrees. When the map is zoomed out, its bounds can lie beyond the poles or the date
 * line.
 */
export interface MapRegion {
  latMin: number;
  latMax: number;
  lngMin: number;
  lngMax: number;
}

/** Whether the map shows only the area beyond a pole or the date line, where nobody can be. */
function isEmptyRegion({ latMin, latMax, lngMin, lngMax }: MapRegion): boolean {
  return clamp(latMin, 90) === clamp(latMax, 90) || clamp(lngMin, 180) === clamp(lngMax, 180);
}

function clamp(degrees: number, limit: number): number {
  return Math.min(Math.max(degrees, -limit), limit);
}

/** Rounds to five decimals, which is a precision of about 1 m. */
function roundedBounds({ latMin, latMax, lngMin, lngMax }: MapRegion): MapRegion {
  const round = (degrees: number) => Number(degrees.toFixed(5));
  return { latMin: round(latMin), latMax: round(latMax), lngMin: round(lngMin), lngMax: round(lngMax) };
}

import type { MessageInitShape } from '@bufbuild/protobuf';
import type { QueryMapHomeReplySchema, QueryMapHomeReq } from '@/api/schema/gen/search/v1/search_pb';
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { DAY } from '../clock';
import type { Caller } from '../gateway/authentication';
import { pictureWidths } from '../media/media';
import { userCard } from '../people/userCard';
import { visibleOrigin, visiblePins, visiblePosition } from '../people/visiblePosition';
import type { Position } from '../places/regions';
import { maySee } from '../posts/permissions';
import { coverOf, typeOf } from '../posts/posts';
import { matchesFilter } from './userFilter';

const MAX_USERS = 200;
const MAX_POSTS = 30;
const MAX_POST_AGE_MS = 7 * DAY;

/** Finds the places, posts and `others`, the users whom the caller may find, in a part of the map. */
export function queryMap(
  backend: Backend,
  caller: Caller,
  others: User[],
  request: QueryMapHomeReq,
): MessageInitShape<typeof QueryMapHomeReplySchema> {
  const isInArea = areaTest(request);
  return {
    userList: usersIn(isInArea, backend, caller, others, request),
    clubList: placesIn(isInArea, backend, caller),
    postList: postsIn(isInArea, backend, caller),
  };
}

type AreaTest = (point: Position) => boolean;

function usersIn(
  isInArea: AreaTest,
  backend: Backend,
  caller: Caller,
  others: User[],
  request: QueryMapHomeReq,
) {
  const found = [];
  for (const user of others) {
    if (found.length === MAX_USERS) break;
    if (user.settings.hiddenMap || !matchesFilter(backend, request, user)) continue;
    const marker = markerIn(isInArea, backend, user);
    if (marker) found.push({ ...userCard(backend, caller, user), ...marker });
  }
  return found;
}

/**
 * Returns the position at which a user appears in this part of the map: their own position, or else one of
 * their pins (extra positions).
 */
function markerIn(
  isInArea: AreaTest,
  backend: Backend,
  user: User,
): (Position & { shadowNumber: number }) | undefined {
  const position = visiblePosition(backend, user);
  if (position && isInArea(position)) return { ...position, shadowNumber: 0 };
  const pin = visiblePins(backend, user).find(isInArea);
  return pin && { lat: pin.lat, lng: pin.lng, shadowNumber: pin.number };
}

function placesIn(isInArea: AreaTest, { places, media }: Backend, { userId }: Caller) {
  const found = places.open().filter(isInArea);
  return found.map(({ id, logo, lat, lng }) => ({
    id,
    lat,
    lng,
    logoUrl: media.urlOf(logo, userId, pictureWidths.icon),
  }));
}

function postsIn(isInArea: AreaTest, backend: Backend, { userId }: Caller) {
  const { users, posts, media, now } = backend;
  const found = [];
  for (const post of posts.newest()) {
    if (post.at <= now() - MAX_POST_AGE_MS || found.length === MAX_POSTS) break;
    const position = visibleOrigin(backend, post);
    if (!position || !isInArea(position) || !maySee(backend, userId, post)) continue;
    found.push({
      id: post.id,
      type: typeOf(post),
      content: post.content,
      cover: media.urlOf(coverOf(post), userId, pictureWidths.preview),
      avatar: media.urlOf(users.getExisting(post.author).profile.avatar, userId, pictureWidths.icon),
      ...position,
    });
  }
  return found;
}

/**
 * Returns a function that tests whether a point is in the visible part of the map. Users can scroll the map
 * around the world, so its edges may be beyond 180 degrees.
 */
function areaTest({ latMin, latMax, lngMin, lngMax }: QueryMapHomeReq): AreaTest {
  const width = lngMax - lngMin;
  return ({ lat, lng }) => {
    const fromWestEdge = (((lng - lngMin) % 360) + 360) % 360;
    return lat >= latMin && lat <= latMax && (width >= 360 || fromWestEdge <= width);
  };
}

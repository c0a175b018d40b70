import type { MessageInitShape } from '@bufbuild/protobuf';
import type { QueryMapHomeReplySchema, QueryMapHomeReq } from '@/api/schema/gen/search/v1/search_pb';
import type { User } from '../accounts/users';
import type { Backend } from '../backend';
import { day } from '../clock';
import type { Caller } from '../gateway/authentication';
import { personCard } from '../people/personCard';
import { type Point, visibleOrigin, visiblePins, visiblePosition } from '../people/visiblePosition';
import { maySee } from '../posts/permissions';
import { typeOf } from '../posts/posts';
import { matchesFilter } from './personFilter';

const MAX_USERS = 200;
const MAX_POSTS = 30;

/** Finds the users, places and posts in a part of the map. */
export function queryMap(
  backend: Backend,
  caller: Caller,
  others: User[],
  request: QueryMapHomeReq,
): MessageInitShape<typeof QueryMapHomeReplySchema> {
  const { users, clubs, posts, media, now } = backend;
  const inside = isInside(request);
  const userList = others.flatMap((user) => {
    if (user.settings.hiddenMap || !matchesFilter(backend, request, user)) return [];
    const card = personCard(backend, caller, user);
    const place = visiblePosition(backend, user);
    if (place && inside(place)) return [{ ...card, ...place, shadowNumber: 0 }];
    const pin = visiblePins(backend, user).find(inside);
    return pin ? [{ ...card, lat: pin.lat, lng: pin.lng, shadowNumber: pin.number }] : [];
  });
  const clubList = clubs
    .open()
    .filter(inside)
    .map(({ id, logo, lat, lng }) => ({ id, lat, lng, logoUrl: media.urlOf(logo, caller.userId, 150) }));
  const recent = posts.newest().flatMap((post) => {
    const place = post.at > now() - 7 * day ? visibleOrigin(backend, post) : undefined;
    return place && inside(place) && maySee(backend, caller.userId, post) ? [{ post, place }] : [];
  });
  const postList = recent.slice(0, MAX_POSTS).map(({ post, place }) => ({
    id: post.id,
    type: typeOf(post),
    content: post.content,
    cover: media.urlOf(post.images[0]?.path ?? post.video?.cover.path ?? '', caller.userId, 300),
    avatar: media.urlOf(users.get(post.author)!.profile.avatar, caller.userId, 150),
    ...place,
  }));
  return { userList: userList.slice(0, MAX_USERS), clubList, postList };
}

/**
 * Returns a function that tests whether a point is in the visible part of the map. Users can scroll the map around the
 * world, so its edges may be beyond 180 degrees.
 */
function isInside({ latMin, latMax, lngMin, lngMax }: QueryMapHomeReq) {
  const width = lngMax - lngMin;
  return ({ lat, lng }: Point) => {
    const across = (((lng - lngMin) % 360) + 360) % 360;
    return lat >= latMin && lat <= latMax && (width >= 360 || across <= width);
  };
}

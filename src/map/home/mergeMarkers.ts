import { isDefaultAvatar, type MapRegion } from '@/api/client/search';
import type { ClubMeta, QueryMapHomeReply, UserMeta } from '@/api/schema/gen/search/v1/search_pb';
import type { Position } from '@/device/positioning';
import { isInRegion } from './mapRegion';

interface MapItem extends Position {
  /** Whether the marker appears with an animation. Markers that were first shown from the cache don't. */
  isNew: boolean;
}

export interface MapPerson extends MapItem {
  userId: number;
  /**
   * The number of the pin at which this person appears. 0 if this is their real position. A pin is an extra
   * position of a user. The server calls it a shadow.
   */
  pinNumber: number;
}

export interface MapPlace extends MapItem {
  id: number;
  logoUrl: string;
}

export interface MergeOptions {
  /** The region of the request. Markers in this region disappear if the response doesn't contain them. */
  region: MapRegion;
  /** Whether the response comes from the cache. */
  isCached: boolean;
}

export interface MergePeopleOptions extends MergeOptions {
  /** Moves people who are already on the map to their current position. */
  updatesPositions: boolean;
}

/**
 * Merges a response into the people on the map. People outside the response's region come first, because the
 * caller removes the first ones if there are too many.
 */
export function mergePeople(
  current: readonly MapPerson[],
  { userList }: QueryMapHomeReply,
  { region, isCached, updatesPositions }: MergePeopleOptions,
): MapPerson[] {
  // The response can contain a person twice. The first entry counts.
  const usersById = new Map<number, UserMeta>();
  for (const user of userList) if (!usersById.has(user.userId)) usersById.set(user.userId, user);

  const outside = current.filter((person) => !isInRegion(region, person) && !usersById.has(person.userId));
  const isStillThere = (person: MapPerson) =>
    isInRegion(region, person) && usersById.get(person.userId)?.shadowNumber === person.pinNumber;
  // People who are still there keep their position, so that their markers don't jump.
  const unchanged = updatesPositions ? [] : current.filter(isStillThere);

  const unchangedIds = new Set(unchanged.map(({ userId }) => userId));
  const previousById = new Map(current.map((person) => [person.userId, person]));
  const updated = [...usersById.values()]
    .filter(({ userId }) => !unchangedIds.has(userId))
    // The map shows only people with their own picture.
    .filter((user) => !isDefaultAvatar(user))
    .map((user) => toMapPerson(user, previousById.get(user.userId)?.isNew ?? !isCached));
  return [...outside, ...unchanged, ...updated];
}

const toMapPerson = ({ userId, shadowNumber, lat, lng }: UserMeta, isNew: boolean): MapPerson => ({
  userId,
  pinNumber: shadowNumber,
  latitude: lat,
  longitude: lng,
  isNew,
});

/**
 * Merges a response into the places on the map, which always get their new positions. Places outside the
 * response's region come first, because the caller removes the first ones if there are too many.
 */
export function mergePlaces(
  current: readonly MapPlace[],
  { clubList }: QueryMapHomeReply,
  { region, isCached }: MergeOptions,
): MapPlace[] {
  const clubsById = new Map(clubList.map((club) => [club.id, club]));
  const outside = current.filter((place) => !isInRegion(region, place) && !clubsById.has(place.id));
  const updated = current.flatMap(({ id, isNew: wasNew }) => {
    const club = clubsById.get(id);
    return club ? toMapPlace(club, wasNew) : [];
  });
  const previousIds = new Set(current.map(({ id }) => id));
  const added = [...clubsById.values()]
    .filter(({ id }) => !previousIds.has(id))
    .map((club) => toMapPlace(club, !isCached));
  return [...outside, ...updated, ...added];
}

const toMapPlace = ({ id, logoUrl, lat, lng }: ClubMeta, isNew: boolean): MapPlace => ({
  id,
  logoUrl,
  latitude: lat,
  longitude: lng,
  isNew,
});

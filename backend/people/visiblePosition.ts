import { isSettingOn } from '../accounts/switches';
import type { User } from '../accounts/users';
import type { Pin } from '../payments/pins';
import { distanceKm, isPosition } from '../places/regions';
import type { Post } from '../posts/posts';
import type { Stores } from '../stores';

export interface Point {
  lat: number;
  lng: number;
}

/** In degrees of latitude, about 400 metres. */
const CELL = 0.004;

/**
 * The approximate position that others may know. Undefined if the user hides it. Everything that depends on a user's
 * position must use this one: distances, the order of lists, and searches on the map. Otherwise, somebody could find
 * the exact position by asking from many invented places.
 */
export function visiblePosition(stores: Stores, user: User): Point | undefined {
  const seen = stores.users.presence(user.id);
  return seen && isPosition(seen) && !isSettingOn(stores, user, 'hiddenLocation')
    ? approximate(seen, user.id)
    : undefined;
}

/**
 * The approximate position where a post was written, which is where its author was, even if the post names another
 * place. Undefined if the post or its author is hidden on the map.
 */
export function visibleOrigin(stores: Stores, post: Post): Point | undefined {
  const author = stores.users.get(post.author)!;
  const isHidden =
    post.hiddenInMap ||
    isSettingOn(stores, author, 'hiddenMap') ||
    isSettingOn(stores, author, 'hiddenLocation');
  return isPosition(post) && !isHidden ? approximate(post, post.author) : undefined;
}

/** The pins at which others see a user. Users who hide their position aren't visible at their pins either. */
export const visiblePins = (stores: Stores, user: User): Pin[] =>
  isSettingOn(stores, user, 'hiddenLocation')
    ? []
    : stores.pins.of(user.id).filter((pin) => pin.valid && isPosition(pin));

/** Where a user seems to be from a given place: near their own position, or at one of their pins if that is nearer. */
export function nearestVisible(
  backend: Stores,
  user: User,
  here: Point,
): { km: number; pin: number } | undefined {
  const own = visiblePosition(backend, user);
  const places = [...(own ? [{ ...own, number: 0 }] : []), ...visiblePins(backend, user)];
  const sights = places.map((place) => ({ km: distanceKm(here, place), pin: place.number }));
  return sights.sort((a, b) => a.km - b.km)[0];
}

/**
 * A point near a position. It is the same for all positions in a cell of a fixed grid, so that repeated requests
 * reveal nothing more. Each user has a different point in the cell, so that neighbours don't overlap on the map.
 */
function approximate({ lat, lng }: Point, userId: number): Point {
  const within = (value: number, cell: number, step: number) =>
    (Math.floor(value / cell) + ((userId * step) % 97) / 97) * cell;
  const row = Math.floor(lat / CELL) * CELL;
  // Degrees of longitude become shorter towards the poles.
  const width = CELL / Math.max(Math.cos((row * Math.PI) / 180), 0.01);
  return { lat: within(lat, CELL, 31), lng: within(lng, width, 57) };
}

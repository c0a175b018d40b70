import { isSettingOn } from '../accounts/switches';
import type { User } from '../accounts/users';
import type { Pin } from '../payments/pins';
import { distanceKm, isPosition, type Position } from '../places/regions';
import type { Post } from '../posts/posts';
import type { Stores } from '../stores';

/** The size of the grid cells that hide exact positions, in degrees of latitude. This is about 400 meters. */
const CELL_DEGREES = 0.004;
/**
 * The number of different points in a cell, in each direction. It is a prime number, so that consecutive user
 * ids lead to all of the points, whatever the ids are multiplied by.
 */
const POINTS_PER_CELL = 97;

/**
 * The approximate position of a user that others may know, or undefined if the user hides it. Distances, the
 * order of lists and searches on the map must depend on this position only. Otherwise, somebody could find
 * the exact position by comparing the distances from many fake positions.
 */
export function visiblePosition(stores: Stores, user: User): Position | undefined {
  const seen = stores.users.presence(user.id);
  return seen && isPosition(seen) && !isSettingOn(stores, user, 'hiddenLocation')
    ? approximate(seen, user.id)
    : undefined;
}

/**
 * The approximate position of the author when they wrote the post, even if the post names another place.
 * Undefined if the post or its author is hidden on the map.
 */
export function visibleOrigin(stores: Stores, post: Post): Position | undefined {
  const author = stores.users.getExisting(post.author);
  const isHidden =
    post.hiddenInMap ||
    isSettingOn(stores, author, 'hiddenMap') ||
    isSettingOn(stores, author, 'hiddenLocation');
  return isPosition(post) && !isHidden ? approximate(post, post.author) : undefined;
}

/**
 * The pins (extra positions on the map) at which others see a user. Users who hide their position have no
 * visible pins.
 */
export const visiblePins = (stores: Stores, user: User): Pin[] =>
  isSettingOn(stores, user, 'hiddenLocation')
    ? []
    : stores.pins.of(user.id).filter((pin) => pin.valid && isPosition(pin));

/**
 * The distance from `here` to a user or to one of their pins, whichever is nearest. `pin` is the pin's
 * number, or 0 for the user.
 */
export function nearestVisible(
  stores: Stores,
  user: User,
  here: Position,
): { km: number; pin: number } | undefined {
  const distances = visiblePins(stores, user).map((pin) => ({ km: distanceKm(here, pin), pin: pin.number }));
  const position = visiblePosition(stores, user);
  if (position) distances.unshift({ km: distanceKm(here, position), pin: 0 });
  return distances.sort((a, b) => a.km - b.km)[0];
}

/**
 * Hides a user's exact position. Returns the same point for all positions in a grid cell, so that repeated
 * requests can't reveal where in the cell the user is. Each user gets a different point, so that users in the
 * same cell don't overlap on the map.
 */
function approximate({ lat, lng }: Position, userId: number): Position {
  /**
   * Moves a coordinate to a point in its cell that depends only on the user. Latitude and longitude need
   * different multipliers, so that the users in a cell don't form a line.
   */
  const snap = (value: number, cellSize: number, multiplier: number) => {
    const offset = ((userId * multiplier) % POINTS_PER_CELL) / POINTS_PER_CELL;
    return (Math.floor(value / cellSize) + offset) * cellSize;
  };
  const southEdge = Math.floor(lat / CELL_DEGREES) * CELL_DEGREES;
  // Degrees of longitude become shorter toward the poles, where their length is 0.
  const cellWidth = CELL_DEGREES / Math.max(Math.cos((southEdge * Math.PI) / 180), 0.01);
  return { lat: snap(lat, CELL_DEGREES, 31), lng: snap(lng, cellWidth, 57) };
}

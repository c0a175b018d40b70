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

/** In degrees of latitude: some 400 metres. */
const CELL = 0.004;

/**
 * Where others may believe somebody to be, if he doesn't hide it. Whatever tells something about a person's place
 * (a distance, an order, who lies inside a part of the map) goes by it and never by the true one: asked from many
 * invented positions, each of these answers would lead to the door.
 */
export function visiblePosition(stores: Stores, user: User): Point | undefined {
  const seen = stores.users.presence(user.id);
  return seen && isPosition(seen) && !isSettingOn(stores, user, 'hiddenLocation')
    ? blurred(seen, user.id)
    : undefined;
}

/**
 * Where others may believe a post to have been written: its author stood there with his phone, whatever place he named.
 * Nobody who hides himself or the post from the map gives it away.
 */
export function visibleOrigin(stores: Stores, post: Post): Point | undefined {
  const author = stores.users.get(post.author)!;
  const isHidden =
    post.hiddenInMap ||
    isSettingOn(stores, author, 'hiddenMap') ||
    isSettingOn(stores, author, 'hiddenLocation');
  return isPosition(post) && !isHidden ? blurred(post, post.author) : undefined;
}

/** The pins at which others see somebody. Whoever hides himself is on nobody's map, by a pin either. */
export const visiblePins = (stores: Stores, user: User): Pin[] =>
  isSettingOn(stores, user, 'hiddenLocation')
    ? []
    : stores.pins.of(user.id).filter((pin) => pin.valid && isPosition(pin));

/** Where somebody is seen from a place: around his own, or at one of the pins that he paid for if that is nearer. */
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
 * A place nearby, the same for all that lies in one cell of a fixed grid: asking again tells nothing new. Each person
 * has a point of his own in the cell, or neighbours would lie on top of each other.
 */
function blurred({ lat, lng }: Point, userId: number): Point {
  const within = (value: number, cell: number, step: number) =>
    (Math.floor(value / cell) + ((userId * step) % 97) / 97) * cell;
  const row = Math.floor(lat / CELL) * CELL;
  // Degrees of longitude become shorter towards the poles.
  const width = CELL / Math.max(Math.cos((row * Math.PI) / 180), 0.01);
  return { lat: within(lat, CELL, 31), lng: within(lng, width, 57) };
}

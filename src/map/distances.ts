import { computed, reaction } from 'mobx';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import type { Position } from '@/device/positioning';

const EARTH_RADIUS = 6_378_137;

/** In metres, along the ground. */
export function distanceBetween(one: Position, other: Position): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const half = (from: number, to: number) => Math.sin(radians(to - from) / 2) ** 2;
  const across = Math.cos(radians(one.latitude)) * Math.cos(radians(other.latitude));
  const a = half(one.latitude, other.latitude) + across * half(one.longitude, other.longitude);
  return 2 * EARTH_RADIUS * Math.asin(Math.sqrt(a));
}

/** In metres: from here on it is another place. */
const AWAY = 500;

/** Also of two that are both unknown. */
export const isSameLocation = (one: Position | undefined, other: Position | undefined): boolean =>
  one === other || (one !== undefined && other !== undefined && distanceBetween(one, other) <= AWAY);

/** Looks anew whenever the user has come to another place, also by small steps. */
export function onUserTravel(location: { readonly position?: Position }, look: () => unknown): () => void {
  const place = computed(() => location.position, { equals: isSameLocation });
  return reaction(
    () => place.get(),
    (position) => position && void look(),
  );
}

/**
 * How far away a place is, such as "2.50km"; nothing beyond 10,000 km unless asked for, and nothing while one of the
 * two positions is unknown.
 */
export function formatDistanceFromMe(
  store: KeyValueStore,
  latitude: number,
  longitude: number,
  { showFar = false } = {},
): string {
  const me = {
    latitude: store.getDouble('location_latitude'),
    longitude: store.getDouble('location_longtitude'),
  };
  const there = { latitude, longitude };
  if (isUnknown(me) || isUnknown(there)) return '';
  const kilometres = distanceBetween(me, there) / 1000;
  return kilometres > 10_000 && !showFar ? '' : `${kilometres.toFixed(2)}km`;
}

/** Five decimals are about a metre. */
export const roundToMetre = ({ latitude, longitude }: Position): Position => ({
  latitude: Number(latitude.toFixed(5)),
  longitude: Number(longitude.toFixed(5)),
});

const isUnknown = ({ latitude, longitude }: Position) => latitude === 0 && longitude === 0;

import { computed, reaction } from 'mobx';
import type { Position } from '@/device/positioning';

const EARTH_RADIUS_M = 6_378_137;

/** Returns the distance in meters, calculated with the haversine formula. */
export function distanceBetween(one: Position, other: Position): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const haversine = (from: number, to: number) => Math.sin(radians(to - from) / 2) ** 2;
  const cosines = Math.cos(radians(one.latitude)) * Math.cos(radians(other.latitude));
  const haversineOfAngle =
    haversine(one.latitude, other.latitude) + cosines * haversine(one.longitude, other.longitude);
  return 2 * EARTH_RADIUS_M * Math.asin(Math.sqrt(haversineOfAngle));
}

/** Shorter movements of the user are ignored. */
const MIN_TRAVEL_DISTANCE_M = 500;

/** Whether two positions are close together, or both unknown. */
export const isSameLocation = (one: Position | undefined, other: Position | undefined): boolean =>
  one === other ||
  (one !== undefined && other !== undefined && distanceBetween(one, other) <= MIN_TRAVEL_DISTANCE_M);

/**
 * Calls `callback` when the user's position is first known, and again each time the user has moved more than
 * 500 m. Returns a disposer.
 */
export function onUserTravel(
  location: { readonly position?: Position },
  callback: () => unknown,
): () => void {
  const stablePosition = computed(() => location.position, { equals: isSameLocation });
  return reaction(
    () => stablePosition.get(),
    (position) => {
      if (position) callback();
    },
  );
}

const MAX_SHOWN_KM = 10_000;

/**
 * Returns the distance from the user, such as "2.50km". Empty if one of the positions is unknown, or if the
 * distance is over 10,000 km and `showFar` isn't set.
 */
export function formatDistanceFromMe(
  { position: ownPosition }: { readonly position?: Position },
  latitude: number,
  longitude: number,
  { showFar = false } = {},
): string {
  const isPlaceKnown = latitude !== 0 || longitude !== 0;
  if (!ownPosition || !isPlaceKnown) return '';
  const kilometers = distanceBetween(ownPosition, { latitude, longitude }) / 1000;
  return kilometers > MAX_SHOWN_KM && !showFar ? '' : `${kilometers.toFixed(2)}km`;
}

export const roundToMeter = ({ latitude, longitude }: Position): Position => ({
  latitude: Number(latitude.toFixed(5)),
  longitude: Number(longitude.toFixed(5)),
});

import type { Position } from '@/device/positioning';
import { TILE_SIZE } from '@/ui_kit/map/MapCamera';
import { toPosition, toWorld, type WorldPoint } from '@/ui_kit/map/mercator';
import { distanceBetween } from '../distances';

/** Returns how far apart two people on the map must be, in meters, so that their avatars don't overlap. */
export function minDistanceM(zoom: number): number {
  // Within each range of zoom levels, the distance decreases linearly.
  if (zoom <= 8) return 80_000 - (zoom - 6) * 20_000;
  if (zoom <= 11) return 6000 - (zoom - 9) * 1500;
  if (zoom <= 14) return 800 - (zoom - 12) * 250;
  return 60 - (zoom - 15) * 15;
}

/** Leaves out people who are too close to somebody already shown. They appear when the user zooms in. */
export function declutterPeople<Marker extends Position>(people: readonly Marker[], zoom: number): Marker[] {
  const minDistance = minDistanceM(zoom);
  const shown: Marker[] = [];
  for (const person of people) {
    if (shown.every((other) => distanceBetween(person, other) >= minDistance)) shown.push(person);
  }
  return shown;
}

/** From this zoom on, places in the same building are moved apart. */
const MIN_SPREAD_ZOOM = 16;
/** At a smaller distance, the markers of two places would cover each other. */
const MIN_PLACE_DISTANCE_PX = 45;
/**
 * Points on a ring are exactly `spacing` apart. The tolerance keeps rounding errors from making them count as
 * too close.
 */
const ROUNDING_TOLERANCE = 0.01;

/**
 * Moves overlapping places apart when the map is zoomed in. At a lower zoom, places may overlap, with the
 * newer ones on top.
 */
export function spreadPlaces<Marker extends Position>(
  places: readonly Marker[],
  zoom: number,
): readonly Marker[] {
  if (zoom < MIN_SPREAD_ZOOM) return places;
  const spacing = MIN_PLACE_DISTANCE_PX / (TILE_SIZE * 2 ** zoom);
  const taken: WorldPoint[] = [];
  return places.map((place) => {
    const original = toWorld(place);
    const isFree = ({ x, y }: WorldPoint) =>
      taken.every((other) => Math.hypot(other.x - x, other.y - y) >= (1 - ROUNDING_TOLERANCE) * spacing);
    const point = findFreePoint(original, spacing, isFree);
    taken.push(point);
    return point === original ? place : { ...place, ...toPosition(point) };
  });
}

/**
 * Returns `centre` if it is free. Otherwise, returns a free point on the smallest possible ring around it.
 */
function findFreePoint(
  center: WorldPoint,
  spacing: number,
  isFree: (point: WorldPoint) => boolean,
): WorldPoint {
  if (isFree(center)) return center;
  for (let ring = 1; ; ring++) {
    const radius = ring * spacing;
    // With this number of points, neighboring points on the ring are at least `spacing` apart.
    const pointCount = 6 * ring;
    for (let index = 0; index < pointCount; index++) {
      const angle = (index / pointCount) * 2 * Math.PI;
      const point = { x: center.x + Math.cos(angle) * radius, y: center.y + Math.sin(angle) * radius };
      if (isFree(point)) return point;
    }
  }
}

const USUAL_MEMORY_GB = 8;

/** Returns how many people the map keeps, or how many places if people are hidden. Depends on the memory. */
export function maxMarkers(memoryGb: number): number {
  const isMemoryKnown = memoryGb > 0;
  const wholeGb = isMemoryKnown ? Math.trunc(memoryGb) : USUAL_MEMORY_GB;
  const isLimited = [2, 4, 6, 8, 10].includes(wholeGb);
  return isLimited ? 10 * wholeGb : 120;
}

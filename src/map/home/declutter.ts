import type { Position } from '@/device/positioning';
import { TILE_SIZE } from '@/ui_kit/map/MapCamera';
import { toPosition, toWorld, type WorldPoint } from '@/ui_kit/map/mercator';
import { distanceBetween } from '../distances';

/** The minimum distance between people at certain zoom levels. It decreases by the same amount per level. */
const distanceBands = [
  { firstZoom: 6, lastZoom: 8, distanceM: 80_000, decreaseM: 20_000 },
  { firstZoom: 9, lastZoom: 11, distanceM: 6000, decreaseM: 1500 },
  { firstZoom: 12, lastZoom: 14, distanceM: 800, decreaseM: 250 },
];
const closestBand = { firstZoom: 15, distanceM: 60, decreaseM: 15 };

/** Returns how far apart two people on the map must be, in meters, so that their avatars don't overlap. */
export function minDistanceM(zoom: number): number {
  const band = distanceBands.find(({ lastZoom }) => zoom <= lastZoom) ?? closestBand;
  return band.distanceM - (zoom - band.firstZoom) * band.decreaseM;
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
  const worldSizePx = TILE_SIZE * 2 ** zoom;
  const spacing = MIN_PLACE_DISTANCE_PX / worldSizePx;
  const minDistance = (1 - ROUNDING_TOLERANCE) * spacing;
  const taken: WorldPoint[] = [];
  const isFree = ({ x, y }: WorldPoint) =>
    !taken.some((other) => Math.hypot(other.x - x, other.y - y) < minDistance);
  return places.map((place) => {
    const original = toWorld(place);
    const point = findFreePoint(original, spacing, isFree);
    taken.push(point);
    return point === original ? place : { ...place, ...toPosition(point) };
  });
}

/** Returns `center` if it is free. Otherwise, returns a free point on the smallest possible ring around it. */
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

/** Phones with little memory can't move many markers smoothly. */
const maxMarkersByMemoryLevel: Partial<Record<number, number>> = { 2: 20, 4: 40, 6: 60, 8: 80, 10: 100 };
const MAX_MARKERS = 120;
const DEFAULT_MEMORY_LEVEL = 8;

/**
 * Returns how many people the map keeps, or how many places if people are hidden. The memory level is roughly
 * the phone's memory in GB, rounded to one of the levels above, or 0 if it isn't known yet.
 */
export function maxMarkers(memoryLevel: number): number {
  const level = memoryLevel > 0 ? Math.trunc(memoryLevel) : DEFAULT_MEMORY_LEVEL;
  return maxMarkersByMemoryLevel[level] ?? MAX_MARKERS;
}

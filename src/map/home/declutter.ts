import type { Position } from '@/device/positioning';
import { TILE } from '@/ui_kit/map/MapCamera';
import { toPosition, toWorld, type WorldPoint } from '@/ui_kit/map/mercator';
import { distanceBetween } from '../distances';

/** How far apart people stand on the map at least, in metres, so that their faces stay apart. */
export function spacingAt(zoom: number): number {
  if (zoom <= 8) return 80_000 - (zoom - 6) * 20_000;
  if (zoom <= 11) return 6000 - (zoom - 9) * 1500;
  if (zoom <= 14) return 800 - (zoom - 12) * 250;
  return 60 - (zoom - 15) * 15;
}

/** Whoever came first keeps his place; those too near to him wait for a closer look. */
export function declutterPeople<Marker extends Position>(people: readonly Marker[], zoom: number): Marker[] {
  const spacing = spacingAt(zoom);
  const kept: Marker[] = [];
  for (const person of people) {
    if (kept.every((other) => distanceBetween(person, other) >= spacing)) kept.push(person);
  }
  return kept;
}

/** From here on the map hardly comes nearer: places in one house must come apart by themselves. */
const CLOSEST = 16;
/** In pixels: so far apart the large markers of two places are both seen. */
const PLACES_APART = 45;

/** All places stay on the map, the newer ones on top; close by, those that stand on each other make room. */
export function spreadPlaces<Marker extends Position>(
  places: readonly Marker[],
  zoom: number,
): readonly Marker[] {
  if (zoom < CLOSEST) return places;
  const spacing = PLACES_APART / (TILE * 2 ** zoom);
  const taken: WorldPoint[] = [];
  return places.map((place) => {
    const own = toWorld(place);
    const isFree = ({ x, y }: WorldPoint) =>
      taken.every((other) => Math.hypot(other.x - x, other.y - y) >= 0.99 * spacing);
    const point = firstFree(own, spacing, isFree);
    taken.push(point);
    return point === own ? place : { ...place, ...toPosition(point) };
  });
}

/** The point itself, or the nearest place on the rings around it. */
function firstFree(middle: WorldPoint, spacing: number, isFree: (point: WorldPoint) => boolean): WorldPoint {
  if (isFree(middle)) return middle;
  for (let ring = 1; ; ring++) {
    for (let step = 0; step < 6 * ring; step++) {
      const angle = (step / (6 * ring)) * 2 * Math.PI;
      const reach = ring * spacing;
      const point = { x: middle.x + Math.cos(angle) * reach, y: middle.y + Math.sin(angle) * reach };
      if (isFree(point)) return point;
    }
  }
}

/** How many people the map keeps, by the phone's memory in gigabytes. */
export function mostPeople(memory: number): number {
  const level = memory > 0 ? Math.trunc(memory) : 8;
  return [2, 4, 6, 8, 10].includes(level) ? level * 10 : 120;
}

import type { Position } from '@/device/positioning';
import { TILE } from '@/ui_kit/map/MapCamera';
import { toWorld } from '@/ui_kit/map/mercator';
import { distanceBetween } from '../distances';

/** How far apart people stand on the map at least, in metres, so that their faces stay apart. */
export function spacingAt(zoom: number): number {
  if (zoom <= 8) return 80_000 - (zoom - 6) * 20_000;
  if (zoom <= 11) return 6000 - (zoom - 9) * 1500;
  if (zoom <= 14) return 800 - (zoom - 12) * 250;
  return 60 - (zoom - 15) * 15;
}

/** In pixels: so far apart the large markers of two places are both seen. */
const PLACES_APART = 45;

export function declutterPeople<Marker extends Position>(people: readonly Marker[], zoom: number): Marker[] {
  const spacing = spacingAt(zoom);
  return declutter(people, (one, other) => distanceBetween(one, other) >= spacing);
}

export function declutterPlaces<Marker extends Position>(places: readonly Marker[], zoom: number): Marker[] {
  const spacing = PLACES_APART / (TILE * 2 ** zoom);
  return declutter(places, (one, other) => {
    const [from, to] = [toWorld(one), toWorld(other)];
    return Math.hypot(from.x - to.x, from.y - to.y) >= spacing;
  });
}

/** Whoever came first keeps his place; those too near to him wait for a closer look. */
function declutter<Marker>(markers: readonly Marker[], areApart: (one: Marker, other: Marker) => boolean) {
  const kept: Marker[] = [];
  for (const marker of markers) {
    if (kept.every((other) => areApart(marker, other))) kept.push(marker);
  }
  return kept;
}

/** How many people the map keeps, by the phone's memory in gigabytes. */
export function mostPeople(memory: number): number {
  const level = memory > 0 ? Math.trunc(memory) : 8;
  return [2, 4, 6, 8, 10].includes(level) ? level * 10 : 120;
}

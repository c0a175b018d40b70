import type { Position } from '@/device/positioning';
import { distanceBetween } from '../distances';

/** How far apart people stand on the map at least, in metres, so that their faces stay apart. */
export function spacingAt(zoom: number): number {
  if (zoom <= 8) return 80_000 - (zoom - 6) * 20_000;
  if (zoom <= 11) return 6000 - (zoom - 9) * 1500;
  if (zoom <= 14) return 800 - (zoom - 12) * 250;
  return 60 - (zoom - 15) * 15;
}

/** Whoever came first keeps his place; those too near to him wait for a closer look. */
export function thinOut<Marker extends Position>(markers: readonly Marker[], spacing: number): Marker[] {
  const kept: Marker[] = [];
  for (const marker of markers) {
    if (kept.every((other) => distanceBetween(marker, other) >= spacing)) kept.push(marker);
  }
  return kept;
}

/** How many people the map keeps, by the phone's memory in gigabytes. */
export function mostPeople(memory: number): number {
  const level = memory > 0 ? Math.trunc(memory) : 8;
  return [2, 4, 6, 8, 10].includes(level) ? level * 10 : 120;
}

import type { Position } from '@/device/positioning';

/** A point of the flat map of the world: from 0 to 1, west to east and north to south. */
export interface WorldPoint {
  x: number;
  y: number;
}

/** The flat map ends short of the poles, which would lie infinitely far away. */
const LAST_LATITUDE = 85.05112878;

export function toWorld({ latitude, longitude }: Position): WorldPoint {
  const shown = Math.min(Math.max(latitude, -LAST_LATITUDE), LAST_LATITUDE);
  const sine = Math.sin((shown * Math.PI) / 180);
  return { x: longitude / 360 + 0.5, y: 0.5 - Math.atanh(sine) / (2 * Math.PI) };
}

export function toPosition({ x, y }: WorldPoint): Position {
  const latitude = (Math.atan(Math.sinh(Math.PI * (1 - 2 * y))) * 180) / Math.PI;
  return { latitude, longitude: (x - 0.5) * 360 };
}

/** Beyond the date line the map goes on: the same point, on the turn of the world that is nearest to another. */
export const nearestCopy = (x: number, other: number) => x + Math.round(other - x);

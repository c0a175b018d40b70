import type { Position } from '@/device/positioning';
import { clamp } from '../gestures/clamp';

/** A point in the Mercator projection. Both coordinates go from 0 to 1, west to east and north to south. */
export interface WorldPoint {
  x: number;
  y: number;
}

/** The projection ends here, because the poles would be infinitely far away. */
const MAX_LATITUDE = 85.05112878;

export function toWorld({ latitude, longitude }: Position): WorldPoint {
  const limited = clamp(latitude, -MAX_LATITUDE, MAX_LATITUDE);
  const sine = Math.sin((limited * Math.PI) / 180);
  return { x: longitude / 360 + 0.5, y: 0.5 - Math.atanh(sine) / (2 * Math.PI) };
}

export function toPosition({ x, y }: WorldPoint): Position {
  const latitude = (Math.atan(Math.sinh(Math.PI * (1 - 2 * y))) * 180) / Math.PI;
  return { latitude, longitude: (x - 0.5) * 360 };
}

/** The map repeats beyond the date line. Returns `x` in the copy of the world that is closest to `other`. */
export const nearestCopy = (x: number, other: number) => x + Math.round(other - x);

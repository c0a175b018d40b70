import type { Position } from '@/device/positioning';

/**
 * Maps of mainland China are drawn askew, each company's in its own way: a position of the phone has to be shifted
 * before it is handed to one of them.
 */
const AXIS = 6_378_245;
const ECCENTRICITY = 0.006693421622965943;

/** Askew as all maps of mainland China are. Elsewhere nothing is shifted. */
export function toChinaMaps(position: Position): Position {
  const { latitude, longitude } = position;
  const isInside = longitude > 72.004 && longitude < 135.05 && latitude > 3.86 && latitude < 53.55;
  if (!isInside) return position;
  const shift = shiftAt(longitude - 105, latitude - 35);
  const parallel = (latitude * Math.PI) / 180;
  const bulge = 1 - ECCENTRICITY * Math.sin(parallel) ** 2;
  const metresNorth = (AXIS * (1 - ECCENTRICITY)) / bulge ** 1.5;
  const metresEast = (AXIS / Math.sqrt(bulge)) * Math.cos(parallel);
  return {
    latitude: latitude + (shift.north * 180) / (metresNorth * Math.PI),
    longitude: longitude + (shift.east * 180) / (metresEast * Math.PI),
  };
}

/** In metres, by the degrees from the middle of the country. */
function shiftAt(x: number, y: number): { north: number; east: number } {
  const wave = (value: number, turns: number, height: number) => Math.sin(value * turns * Math.PI) * height;
  const both = wave(x, 6, 20) + wave(x, 2, 20);
  const north = both + wave(y, 1, 20) + wave(y, 1 / 3, 40) + wave(y, 1 / 12, 160) + wave(y, 1 / 30, 320);
  const east = both + wave(x, 1, 20) + wave(x, 1 / 3, 40) + wave(x, 1 / 12, 150) + wave(x, 1 / 30, 300);
  const root = Math.sqrt(Math.abs(x));
  return {
    north: (north * 2) / 3 - 100 + 2 * x + 3 * y + 0.2 * y * y + 0.1 * x * y + 0.2 * root,
    east: (east * 2) / 3 + 300 + x + 2 * y + 0.1 * x * x + 0.1 * x * y + 0.1 * root,
  };
}

/** One company shifts everything once more, wherever on earth it lies. */
export function toBaiduMaps(position: Position): Position {
  const { latitude: y, longitude: x } = toChinaMaps(position);
  const turns = (Math.PI * 3000) / 180;
  const length = Math.hypot(x, y) + 0.00002 * Math.sin(y * turns);
  const angle = Math.atan2(y, x) + 0.000003 * Math.cos(x * turns);
  return { latitude: length * Math.sin(angle) + 0.006, longitude: length * Math.cos(angle) + 0.0065 };
}

/** Where the Chinese place search knows more than the others. */
export const isInChina = ({ latitude, longitude }: Position) =>
  latitude >= 18.1 && latitude <= 53.33 && longitude >= 73.33 && longitude <= 135.05;

export const isOnEarth = ({ latitude, longitude }: Position) =>
  Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;

/** Where a map begins that was given no place: in Shanghai. */
export const orShanghai = (position?: Position): Position =>
  position && isOnEarth(position) && (position.latitude || position.longitude)
    ? position
    : { latitude: 31.2304, longitude: 121.4737 };

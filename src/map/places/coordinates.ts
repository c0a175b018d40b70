import type { Position } from '@/device/positioning';

const SEMI_MAJOR_AXIS_M = 6_378_245;
const ECCENTRICITY_SQUARED = 0.006693421622965943;

/**
 * Converts a GPS position (WGS-84) to the coordinate system that maps of mainland China must use (GCJ-02). In
 * China, the two systems differ by up to several hundred meters.
 */
export function toGcj02(position: Position): Position {
  const { latitude, longitude } = position;
  const isShifted = longitude > 72.004 && longitude < 135.05 && latitude > 3.86 && latitude < 53.55;
  if (!isShifted) return position;
  const shift = shiftAt(longitude - 105, latitude - 35);
  const parallel = (latitude * Math.PI) / 180;
  const bulge = 1 - ECCENTRICITY_SQUARED * Math.sin(parallel) ** 2;
  const metersPerRadianNorth = (SEMI_MAJOR_AXIS_M * (1 - ECCENTRICITY_SQUARED)) / bulge ** 1.5;
  const metersPerRadianEast = (SEMI_MAJOR_AXIS_M / Math.sqrt(bulge)) * Math.cos(parallel);
  return {
    latitude: latitude + (shift.north * 180) / (metersPerRadianNorth * Math.PI),
    longitude: longitude + (shift.east * 180) / (metersPerRadianEast * Math.PI),
  };
}

/**
 * Approximates the offset between WGS-84 and GCJ-02 in meters. `x` and `y` are degrees from 105° E, 35° N.
 */
function shiftAt(x: number, y: number): { north: number; east: number } {
  const wave = (value: number, frequency: number, amplitude: number) =>
    Math.sin(value * frequency * Math.PI) * amplitude;
  const both = wave(x, 6, 20) + wave(x, 2, 20);
  const north = both + wave(y, 1, 20) + wave(y, 1 / 3, 40) + wave(y, 1 / 12, 160) + wave(y, 1 / 30, 320);
  const east = both + wave(x, 1, 20) + wave(x, 1 / 3, 40) + wave(x, 1 / 12, 150) + wave(x, 1 / 30, 300);
  const root = Math.sqrt(Math.abs(x));
  return {
    north: (north * 2) / 3 - 100 + 2 * x + 3 * y + 0.2 * y * y + 0.1 * x * y + 0.2 * root,
    east: (east * 2) / 3 + 300 + x + 2 * y + 0.1 * x * x + 0.1 * x * y + 0.1 * root,
  };
}

/**
 * Converts a GPS position to Baidu's coordinate system (BD-09). Unlike GCJ-02, BD-09 also differs from GPS
 * outside China.
 */
export function toBd09(position: Position): Position {
  const { latitude: y, longitude: x } = toGcj02(position);
  const frequency = (Math.PI * 3000) / 180;
  const length = Math.hypot(x, y) + 0.00002 * Math.sin(y * frequency);
  const angle = Math.atan2(y, x) + 0.000003 * Math.cos(x * frequency);
  return { latitude: length * Math.sin(angle) + 0.006, longitude: length * Math.cos(angle) + 0.0065 };
}

/**
 * Whether a position is in the area of the Chinese place search, which includes parts of neighboring
 * countries.
 */
export const isInChina = ({ latitude, longitude }: Position) =>
  latitude >= 18.1 && latitude <= 53.33 && longitude >= 73.33 && longitude <= 135.05;

export const isOnEarth = ({ latitude, longitude }: Position) =>
  Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;

/** Maps start in Shanghai if no valid position is known. */
export const orShanghai = (position?: Position): Position =>
  position && isOnEarth(position) && (position.latitude || position.longitude)
    ? position
    : { latitude: 31.2304, longitude: 121.4737 };

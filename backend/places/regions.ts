import { readTable } from '../storage/readTable';

export interface Position {
  lat: number;
  lng: number;
}

export interface City extends Position {
  /** Code of the province (in China) or the country, as in the app's region picker. */
  adminCode: string;
  region: string;
  name: string;
  code: string;
  english: string;
}

/** Cities worldwide, largest first. */
export const cities: City[] = readTable<keyof City | 'cityCode' | 'city'>(
  new URL('./cities.tsv', import.meta.url),
).map(({ lat, lng, adminCode, region, city, cityCode, english }) => ({
  lat: Number(lat),
  lng: Number(lng),
  adminCode,
  region,
  name: city,
  code: cityCode,
  english,
}));

/** The code that stands for all regions in requests. */
export const ALL_REGIONS = '0';

/** Chinese provinces have six-digit codes. Codes of other countries have three digits. */
export const isInChina = (adminCode: string): boolean => adminCode.length === 6;

export const unknownPosition = { lat: 0, lng: 0 };

/** Whether these are valid coordinates. 0, 0 stands for an unknown position. */
export const isPosition = ({ lat, lng }: Position): boolean =>
  (lat !== 0 || lng !== 0) && Math.abs(lat) <= 90 && Math.abs(lng) <= 180;

/** The position in a request, or `unknownPosition` if it isn't valid. */
export const positionOrUnknown = ({ lat, lng }: Position) =>
  isPosition({ lat, lng }) ? { lat, lng } : unknownPosition;

/** Returns the nearest city, however far away it is. Returns undefined for an unknown position. */
export function cityAt(lat: number, lng: number): City | undefined {
  if (!isPosition({ lat, lng })) return undefined;
  // Uses a flat map around the position instead of `distanceKm`, which is slower: there are many cities, and
  // all posts and users need their region. Degrees of longitude become shorter toward the poles.
  const lngScale = Math.cos((lat * Math.PI) / 180);
  let nearest: City | undefined;
  let leastDistance = Number.POSITIVE_INFINITY;
  for (const city of cities) {
    const lngDifference = Math.abs(city.lng - lng);
    const x = Math.min(lngDifference, 360 - lngDifference) * lngScale;
    const y = city.lat - lat;
    const squaredDistance = x * x + y * y;
    if (squaredDistance < leastDistance) [leastDistance, nearest] = [squaredDistance, city];
  }
  return nearest;
}

/** Finds a city by its name in the app's region picker. */
export function findCity(name: string): City | undefined {
  return cities.find((city) => city.name === name);
}

/** The largest city with this Chinese name, or with an English name that starts with `word`. */
export function searchCity(word: string): City | undefined {
  const found = findCity(word);
  const wanted = withoutAccents(word);
  if (found || wanted.length < MIN_ENGLISH_LETTERS) return found;
  return cities.find(({ english }) => withoutAccents(english).startsWith(wanted));
}

/** Fewer letters would match too many cities. */
const MIN_ENGLISH_LETTERS = 3;

/** A name in lowercase Latin letters. Other scripts are removed. */
const withoutAccents = (name: string) =>
  name
    .normalize('NFD')
    .replace(/[^\w ]/g, '')
    .toLowerCase();

const EARTH_RADIUS_KM = 6378.137;

export function distanceKm(a: Position, b: Position): number {
  const radians = Math.PI / 180;
  const dLat = (b.lat - a.lat) * radians;
  const dLng = (b.lng - a.lng) * radians;
  const h =
    Math.sin(dLat / 2) ** 2 + Math.cos(a.lat * radians) * Math.cos(b.lat * radians) * Math.sin(dLng / 2) ** 2;
  return 2 * EARTH_RADIUS_KM * Math.asin(Math.sqrt(h));
}

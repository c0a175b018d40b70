import { placeSearchHost, website } from '@/app/addresses';
import { type HttpRequest, request } from '@/device/http';
import type { Position } from '@/device/positioning';
import { distanceBetween } from '../distances';
import { isOnEarth } from './coordinates';

export interface FoundPlace {
  name?: string;
  address?: string;
  position?: Position;
  /** The distance from the center of the search. */
  distanceM?: number;
}

const TIMEOUT_MS = 10_000;
const RADIUS_M = 5000;
const MAX_RESULTS_IN_CHINA = 10;
/** The API's code for a search around a point. */
const SEARCH_NEARBY = 3;
/** The API expects the zoom level of a map, even if no map is shown. */
const MAP_ZOOM = 12;

/** The place searches require a keyword. The default keywords match most places. */
const defaultKeywords = { china: '门', world: 'door' };

/** Finds places near a position in mainland China. Without a text, finds any places. Throws if it fails. */
export async function searchChina(text: string, center: Position): Promise<FoundPlace[]> {
  const query = {
    keyWord: text || defaultKeywords.china,
    level: MAP_ZOOM,
    queryRadius: RADIUS_M,
    pointLonlat: `${toDecimal(center.longitude)},${toDecimal(center.latitude)}`,
    queryType: SEARCH_NEARBY,
    start: 0,
    count: MAX_RESULTS_IN_CHINA,
  };
  const url = new URL(`${placeSearchHost}/v2/search`);
  url.searchParams.set('postStr', JSON.stringify(query));
  url.searchParams.set('type', 'query');
  url.searchParams.set('tk', import.meta.env?.VITE_CHINA_PLACES_KEY ?? '');
  // The list can be missing if nothing was found.
  const { pois = [] } = await fetchJson<{ pois?: ChinaPlace[] }>(url.href);
  return pois.map(({ name, address, lonlat = '' }) => {
    const [longitude, latitude] = lonlat.split(',').map(Number);
    return { name, address, ...withDistance({ latitude, longitude }, center) };
  });
}

interface ChinaPlace {
  name?: string;
  address?: string;
  /** Longitude and latitude, such as "121.47,31.23". */
  lonlat?: string;
}

/** Like `searchChina`, but for the rest of the world. */
export async function searchWorld(text: string, center: Position): Promise<FoundPlace[]> {
  const { latitude, longitude } = center;
  const { places = [] } = await fetchJson<{ places?: WorldPlace[] }>(
    `${placeSearchHost}/v1/places:searchText`,
    {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        'X-Goog-Api-Key': import.meta.env?.VITE_WORLD_PLACES_KEY ?? '',
        'X-Goog-FieldMask': 'places.displayName,places.formattedAddress,places.location',
      },
      body: JSON.stringify({
        textQuery: text || defaultKeywords.world,
        locationBias: { circle: { center: { latitude, longitude }, radius: RADIUS_M } },
      }),
    },
  );
  return places.map(({ displayName, formattedAddress, location = {} }) => ({
    name: displayName?.text,
    address: formattedAddress,
    ...withDistance(location, center),
  }));
}

interface WorldPlace {
  displayName?: { text?: string };
  formattedAddress?: string;
  location?: Partial<Position>;
}

async function fetchJson<Reply>(url: string, options: HttpRequest = {}): Promise<Reply> {
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  // An API key can be restricted to a website. The services then check the referer.
  const response = await request(url, { ...options, referer: website.home, signal });
  if (response.status !== 200) throw new Error(`The place search returned HTTP ${response.status}`);
  return response.json();
}

/** Returns an empty object if the coordinates are missing or invalid. The place is listed anyway. */
function withDistance({ latitude, longitude }: Partial<Position>, center: Position): Partial<FoundPlace> {
  if (latitude === undefined || longitude === undefined) return {};
  const position = { latitude, longitude };
  return isOnEarth(position) ? { position, distanceM: distanceBetween(center, position) } : {};
}

/** Always writes a decimal point, because the service doesn't accept whole numbers. */
const toDecimal = (degrees: number) => (Number.isInteger(degrees) ? degrees.toFixed(1) : String(degrees));

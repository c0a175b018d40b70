import { placeSearchHost, website } from '@/app/addresses';
import { type HttpRequest, request } from '@/device/http';
import type { Position } from '@/device/positioning';

export interface FoundPlace {
  name?: string;
  address?: string;
  position?: Position;
  /** From where it was searched, in metres. */
  distance?: number;
}

const TIME_LIMIT = 10_000;
/** In metres. */
const RADIUS = 5000;

/** Each service wants a word: with these it lists what is around. */
const anything = { china: '门', world: 'door' };

export async function searchChina(text: string, { latitude, longitude }: Position): Promise<FoundPlace[]> {
  const query = {
    keyWord: text || anything.china,
    level: 12,
    queryRadius: RADIUS,
    pointLonlat: `${decimal(longitude)},${decimal(latitude)}`,
    queryType: 3,
    start: 0,
    count: 10,
  };
  const address = new URL(`${placeSearchHost}/v2/search`);
  address.searchParams.set('postStr', JSON.stringify(query));
  address.searchParams.set('type', 'query');
  address.searchParams.set('tk', import.meta.env?.VITE_CHINA_PLACES_KEY ?? '');
  // A service that finds nothing may leave the list out.
  const { pois = [] } = await ask<{ pois?: ChinaPlace[] }>(address.href);
  return pois.map(({ name, address, lonlat = '' }) => {
    const [longitude, latitude] = lonlat.split(',').map(Number);
    return { name, address, position: asPosition({ latitude, longitude }) };
  });
}

interface ChinaPlace {
  name?: string;
  address?: string;
  /** "121.47,31.23" */
  lonlat?: string;
}

export async function searchWorld(text: string, center: Position): Promise<FoundPlace[]> {
  const { latitude, longitude } = center;
  const { places = [] } = await ask<{ places?: WorldPlace[] }>(`${placeSearchHost}/v1/places:searchText`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      'X-Goog-Api-Key': import.meta.env?.VITE_WORLD_PLACES_KEY ?? '',
      'X-Goog-FieldMask': 'places.displayName,places.formattedAddress,places.location',
    },
    body: JSON.stringify({
      textQuery: text || anything.world,
      locationBias: { circle: { center: { latitude, longitude }, radius: RADIUS } },
    }),
  });
  return places.map(({ displayName, formattedAddress, location = {} }) => ({
    name: displayName?.text,
    address: formattedAddress,
    position: asPosition(location),
  }));
}

interface WorldPlace {
  displayName?: { text?: string };
  formattedAddress?: string;
  location?: Partial<Position>;
}

async function ask<Answer>(address: string, options: HttpRequest = {}): Promise<Answer> {
  const signal = AbortSignal.timeout(TIME_LIMIT);
  const answer = await request(address, { ...options, referer: website.home, signal });
  if (answer.status !== 200) throw new Error(`The place search answers HTTP ${answer.status}`);
  return answer.json();
}

const asPosition = ({ latitude = Number.NaN, longitude = Number.NaN }: Partial<Position>) =>
  Number.isFinite(latitude) && Number.isFinite(longitude) ? { latitude, longitude } : undefined;

/** The service reads no whole numbers. */
const decimal = (degrees: number) => (Number.isInteger(degrees) ? degrees.toFixed(1) : String(degrees));

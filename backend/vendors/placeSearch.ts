import { foldForSearch } from '@/ui_kit/text/foldForSearch';
import type { Backend } from '../backend';
import { type City, distanceKm, type Position, searchCity } from '../places/regions';
import { HttpError, type HttpRequest, readJson, sendJson } from '../web/http';
import { chineseShops, type FoundPlace, otherShops, type Shops, shopsAround } from './inventedShops';

const MAX_RESULTS = 10;

/**
 * Simulates two third-party place search services: one for China, and one for the rest of the world. Both
 * find cities, places that users have added, and invented shops around any position.
 */
export async function placeSearch(web: HttpRequest): Promise<void> {
  if (web.path === 'v2/search') searchChina(web);
  else if (web.path === 'v1/places:searchText' && web.request.method === 'POST') await searchWorld(web);
  else throw new HttpError(404, 'No such search');
}

function searchChina({ backend, response, query }: HttpRequest): void {
  const { keyWord = '', pointLonlat = '' } = parseObject(query.get('postStr'));
  const [lng, lat] = String(pointLonlat).split(',').map(Number);
  const here = { lat: lat || 0, lng: lng || 0 };
  // The app searches for "门" (door) to list all places nearby.
  const word = keyWord === '门' ? '' : String(keyWord);
  const pois = findPlaces(backend, word, here, chineseShops).map((place) => ({
    name: place.name,
    address: place.address,
    distance: kilometers(distanceKm(here, place)),
    lonlat: `${decimal(place.lng)},${decimal(place.lat)}`,
  }));
  sendJson(response, {
    pois,
    count: String(pois.length),
    resultType: 1,
    status: { infocode: 1000, cndesc: '服务正常' },
  });
}

interface WorldSearch {
  textQuery?: string;
  locationBias?: { circle?: { center?: { latitude?: number; longitude?: number } } };
}

async function searchWorld({ backend, request, response }: HttpRequest): Promise<void> {
  const { textQuery = '', locationBias } = (await readJson(request)) as WorldSearch;
  const { latitude = 0, longitude = 0 } = locationBias?.circle?.center ?? {};
  const here = { lat: latitude, lng: longitude };
  // The app searches for "door" to list all places nearby.
  const word = textQuery === 'door' ? '' : textQuery;
  const places = findPlaces(backend, word, here, otherShops).map(({ name, address, lat, lng }) => ({
    displayName: { text: name },
    formattedAddress: address,
    location: { latitude: lat, longitude: lng },
  }));
  sendJson(response, { places });
}

/** Finds matching cities, places that users have added, and nearby shops. An empty word finds only shops. */
function findPlaces({ places }: Backend, searchText: string, here: Position, shops: Shops): FoundPlace[] {
  const word = searchText.trim();
  const foldedWord = foldForSearch(word);
  const city = searchCity(word);
  const cities = city ? [{ ...city, name: nameOf(city, word), address: city.region }] : [];
  const known = places.open().filter(({ name }) => foldedWord && foldForSearch(name).includes(foldedWord));
  const nearby = shopsAround(here, shops);
  const matches = nearby.filter(({ name, address }) =>
    foldForSearch(`${name}${address}`).includes(foldedWord),
  );
  // Without a match, returns a shop with the searched name, so that users can always choose something.
  const found = matches.length > 0 ? matches : [{ ...nearby[0]!, name: word }];
  return [...cities, ...known, ...found].slice(0, MAX_RESULTS);
}

/** The city's name in the language of the search. */
const nameOf = ({ name, english }: City, word: string) => (/\p{Script=Han}/u.test(word) ? name : english);

function parseObject(text: string | null): Record<string, unknown> {
  try {
    return Object(JSON.parse(text ?? '{}'));
  } catch {
    throw new HttpError(400, 'postStr must be JSON');
  }
}

const kilometers = (km: number) => (km < 1 ? `${Math.round(km * 1000)}m` : `${km.toFixed(1)}km`);

/** Clients expect coordinates with a decimal point. */
const decimal = (degrees: number) => degrees.toFixed(6);

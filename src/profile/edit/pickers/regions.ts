import { cachedReply } from '@/api/client/cachedReply';
import { TrackOnline } from '@/api/client/track';
import type { Area } from '@/api/schema/gen/system/v1/system_pb';
import type { Services } from '@/app/services';
import type { Position } from '@/device/positioning';
import { loadCountries } from '@/regions/loadCountries';

/** The path from a country to one of its areas, such as China > Guangdong > Shenzhen. */
type AreaPath = Area[];

let countriesRequest: Promise<Area[]> | undefined;

/** Loads all countries with their provinces and cities once. Together, these are about 4,000 areas. */
export function allCountries(): Promise<Area[]> {
  countriesRequest ??= loadCountries().catch((error) => {
    countriesRequest = undefined;
    throw error;
  });
  return countriesRequest;
}

/** Finds all areas with this name. The largest area comes first. */
function findAreas(areas: readonly Area[], name: string): AreaPath[] {
  const paths = areas.flatMap((area) => [
    ...(area.name === name ? [[area]] : []),
    ...findAreas(area.children, name).map((path) => [area, ...path]),
  ]);
  return paths.sort((one, other) => one.length - other.length);
}

/**
 * Finds the largest area with this name. For example, "Luxembourg" is the country, not the province of
 * Belgium. The path is empty if there is no such area.
 */
export const findLargestArea = (areas: readonly Area[], name: string): AreaPath =>
  findAreas(areas, name)[0] ?? [];

/**
 * Returns the user's last known country or, in China, their province. The server never returns a city here, so
 * the name is enough to find the area.
 */
export async function cachedUserArea(): Promise<AreaPath> {
  const region = await cachedReply(() => TrackOnline.getAdminCodeByGeo());
  return region ? findLargestArea(await allCountries(), region.name) : [];
}

/**
 * Locates the user and returns their city. Doesn't ask for the location permission, because the user can also
 * pick a city from the list.
 */
export async function locateUserArea({ location }: Pick<Services, 'location'>): Promise<AreaPath> {
  if (!location.position && (await location.checkPermission({ mayAsk: false }))) await location.locate();
  return location.position ? fetchCityAt(location.position) : [];
}

/**
 * Returns the city at a position, or a larger area if the city isn't among the app's areas. The server returns
 * only the name and the code of the city, and several cities can have the same ones.
 */
async function fetchCityAt({ latitude, longitude }: Position): Promise<AreaPath> {
  const countries = await allCountries();
  const city = await TrackOnline.getCityByGeo(latitude, longitude);
  const namesakes = findAreas(countries, city?.cityName ?? '');
  // The code distinguishes cities with the same name, such as London in England and in Canada. The app
  // doesn't know the codes of all cities.
  const withSameCode = namesakes.filter((path) => path.at(-1)!.code === city?.districtCode);
  const candidates = withSameCode.length > 0 ? withSameCode : namesakes;
  if (candidates.length === 1) return candidates[0]!;
  // Some cities also have the same code, such as Manchester in England and in Jamaica. Another request returns
  // the country or the Chinese province, which distinguishes them.
  const region = (await TrackOnline.getAdminCodeByGeo(latitude, longitude))?.name ?? '';
  const inRegion = candidates.find((path) => path.some(({ name }) => name === region));
  return inRegion ?? candidates[0] ?? findLargestArea(countries, region);
}

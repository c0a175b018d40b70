import { cachedReply } from '@/api/client/callApi';
import { TrackOnline } from '@/api/client/track';
import type { Area } from '@/api/schema/gen/system/v1/system_pb';
import type { Services } from '@/app/services';
import { loadWorldRegions } from '@/regions/loadWorldRegions';

let regions: Promise<Area[]> | undefined;

/** Read once: four thousand names take a moment. */
export function worldRegions(): Promise<Area[]> {
  regions ??= loadWorldRegions().catch((error) => {
    regions = undefined;
    throw error;
  });
  return regions;
}

/** From a country down to each area of this name. The greatest area comes first. */
function findRegionPaths(areas: readonly Area[], name: string): Area[][] {
  const paths = areas.flatMap((area) => [
    ...(area.name === name ? [[area]] : []),
    ...findRegionPaths(area.children, name).map((path) => [area, ...path]),
  ]);
  return paths.sort((one, other) => one.length - other.length);
}

/** Luxembourg is the country, not the province of Belgium. Empty when there is none of this name. */
export const findRegionPath = (areas: readonly Area[], name: string): Area[] =>
  findRegionPaths(areas, name)[0] ?? [];

/** Where the phone was when somebody asked last. */
export async function keptRegion(): Promise<Area[]> {
  const region = await cachedReply(() => TrackOnline.getAdminCodeByGeo());
  return region ? findRegionPath(await worldRegions(), region.name) : [];
}

/** Where the phone is, as closely as the table knows it. Nobody is asked for leave only to get a shortcut. */
export async function locatedRegion({ location }: Pick<Services, 'location'>): Promise<Area[]> {
  const areas = await worldRegions();
  if (!location.position && (await location.checkPermission({ mayAsk: false }))) await location.locate();
  const { position } = location;
  if (!position) return [];
  const { latitude, longitude } = position;
  const city = await TrackOnline.getCityByGeo(latitude, longitude);
  // Canada has a London, too. Where the code tells none apart, the name has to do.
  const named = findRegionPaths(areas, city?.cityName ?? '');
  const coded = named.filter((path) => path.at(-1)!.code === city?.districtCode);
  const paths = coded.length > 0 ? coded : named;
  if (paths.length === 1) return paths[0]!;
  const region = (await TrackOnline.getAdminCodeByGeo(latitude, longitude))?.name ?? '';
  // Jamaica has a Manchester with the same code as the English one.
  const around = paths.find((path) => path.some(({ name }) => name === region));
  return around ?? paths[0] ?? findRegionPath(areas, region);
}

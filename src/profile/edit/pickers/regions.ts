import { keptReply } from '@/api/client/callApi';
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

/** From a country down to the first area of this name, and of this code if one is known; empty when there is none. */
export function findRegionPath(areas: readonly Area[], name: string, code?: string): Area[] {
  for (const area of areas) {
    if (area.name === name && (!code || area.code === code)) return [area];
    const below = findRegionPath(area.children, name, code);
    if (below.length > 0) return [area, ...below];
  }
  return [];
}

/** Where the phone was when somebody asked last. */
export async function keptRegion(): Promise<Area[]> {
  const region = await keptReply(() => TrackOnline.getAdminCodeByGeo());
  return region ? findRegionPath(await worldRegions(), region.name) : [];
}

/** Where the phone is, as closely as the table knows it. Nobody is asked for leave only to get a shortcut. */
export async function locatedRegion({ location }: Pick<Services, 'location'>): Promise<Area[]> {
  const areas = await worldRegions();
  if (!location.position && (await location.check({ mayAsk: false }))) await location.locate();
  const { position } = location;
  if (!position) return [];
  const { latitude, longitude } = position;
  const city = await TrackOnline.getCityByGeo(latitude, longitude);
  // Canada has a London, too.
  const path = findRegionPath(areas, city?.cityName ?? '', city?.districtCode);
  if (path.length > 0) return path;
  return findRegionPath(areas, (await TrackOnline.getAdminCodeByGeo(latitude, longitude))?.name ?? '');
}

import { cachedReply } from '@/api/client/cachedReply';
import { TrackOnline } from '@/api/client/track';
import type { Area } from '@/api/schema/gen/system/v1/system_pb';
import type { Services } from '@/app/services';
import type { Position } from '@/device/positioning';
import { loadWorldRegions } from '@/regions/loadWorldRegions';

let worldRegionsRequest: Promise<Area[]> | undefined;

/** Loads the table of about 4,000 areas once. */
export function worldRegions(): Promise<Area[]> {
  worldRegionsRequest ??= loadWorldRegions().catch((error) => {
    worldRegionsRequest = undefined;
    throw error;
  });
  return worldRegionsRequest;
}

/**
 * Returns the path to each area with this name, such as China > Guangdong > Shenzhen. The shortest path comes
 * first.
 */
function findRegionPaths(areas: readonly Area[], name: string): Area[][] {
  const paths = areas.flatMap((area) => [
    ...(area.name === name ? [[area]] : []),
    ...findRegionPaths(area.children, name).map((path) => [area, ...path]),
  ]);
  return paths.sort((one, other) => one.length - other.length);
}

/**
 * Returns the path to the largest area with this name. For example, "Luxembourg" is the country, not the
 * province of Belgium. The path is empty if there is no such area.
 */
export const findRegionPath = (areas: readonly Area[], name: string): Area[] =>
  findRegionPaths(areas, name)[0] ?? [];

/**
 * Returns the path to the phone's last known region. That is a Chinese province or another country, never a
 * city, so its name is enough to find it.
 */
export async function cachedRegionPath(): Promise<Area[]> {
  const region = await cachedReply(() => TrackOnline.getAdminCodeByGeo());
  return region ? findRegionPath(await worldRegions(), region.name) : [];
}

/**
 * Returns the path to the phone's current region, such as China > Guangdong > Shenzhen. Doesn't ask for the
 * location permission, because the user can also pick the region from the list.
 */
export async function locateRegionPath({ location }: Pick<Services, 'location'>): Promise<Area[]> {
  if (!location.position && (await location.checkPermission({ mayAsk: false }))) await location.locate();
  return location.position ? findRegionPathAt(location.position) : [];
}

/**
 * Returns the path to the region at a position, such as China > Guangdong > Shenzhen. The server returns only
 * the region's name and code, and several regions can have the same ones.
 */
async function findRegionPathAt({ latitude, longitude }: Position): Promise<Area[]> {
  const areas = await worldRegions();
  const city = await TrackOnline.getCityByGeo(latitude, longitude);
  // The district code distinguishes areas with the same name, such as London in England and in Canada.
  const withSameName = findRegionPaths(areas, city?.cityName ?? '');
  const withSameCode = withSameName.filter((path) => path.at(-1)!.code === city?.districtCode);
  const candidates = withSameCode.length > 0 ? withSameCode : withSameName;
  if (candidates.length === 1) return candidates[0]!;
  const region = (await TrackOnline.getAdminCodeByGeo(latitude, longitude))?.name ?? '';
  // Some areas have the same name and the same code, such as Manchester in England and in Jamaica. The
  // region's name distinguishes them.
  const inRegion = candidates.find((path) => path.some(({ name }) => name === region));
  return inRegion ?? candidates[0] ?? findRegionPath(areas, region);
}

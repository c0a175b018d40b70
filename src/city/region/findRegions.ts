import { domesticCityCodes, groupCityCodesByInitial, internationalCityCodes } from '@/regions/cityCodes';
import pinyin from '@/regions/pinyin.json';
import { regionName } from '@/regions/regionName';
import { foldForSearch } from '@/ui_kit/text/foldForSearch';
import type { Region } from '../Region';

export interface NamedRegion {
  /** The region's name in the app's language. */
  name: string;
  region: Region;
}

export const mainland = (): NamedRegion[] => named(domesticCityCodes());
export const overseas = (): NamedRegion[] => named(internationalCityCodes());

/**
 * Groups regions by their first letter. Chinese names keep the order of the region codes. Names in other
 * languages are sorted alphabetically.
 */
export function groupRegions(regions: readonly NamedRegion[]): Map<string, NamedRegion[]> {
  const isTranslated = regions.some(({ name, region }) => name !== region.name);
  return groupCityCodesByInitial(
    isTranslated ? [...regions].sort((one, other) => one.name.localeCompare(other.name, 'en')) : regions,
  );
}

/** Users may type a full name, such as 北京市 or 广西壮族自治区. The region's name is shorter: 北京 or 广西. */
const SUFFIX = /(?<=..)(省|市|特别行政区|(壮族|回族|维吾尔)?自治区)$/;

/** Finds regions by a part of their name, their pinyin ("bei jing", "beijing", "bj") or their code. */
export function findRegions(text: string, regions: readonly NamedRegion[]): NamedRegion[] {
  const query = foldForSearch(text.replace(SUFFIX, ''));
  return regions.filter(({ name, region }) => {
    const syllables = pinyinByName[region.name] ?? '';
    const initials = syllables.replace(/(\w)\w* ?/g, '$1');
    return [name, region.name, region.adminCode, syllables, syllables.replaceAll(' ', ''), initials].some(
      (key) => foldForSearch(key).includes(query),
    );
  });
}

const pinyinByName: Readonly<Record<string, string>> = pinyin;

/**
 * Translates the regions' names into the app's language. Regions with the same translated name are listed
 * only once.
 */
function named(regions: readonly Region[]): NamedRegion[] {
  const byName = new Map<string, NamedRegion>();
  for (const region of regions) {
    const name = regionName(region.name);
    if (!byName.has(name)) byName.set(name, { name, region });
  }
  return [...byName.values()];
}

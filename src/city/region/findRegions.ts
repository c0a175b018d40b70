import { domesticCityCodes, groupCityCodesByInitial, internationalCityCodes } from '@/regions/cityCodes';
import pinyin from '@/regions/pinyin.json';
import { regionName } from '@/regions/regionName';
import { foldForSearch } from '@/ui_kit/text/foldForSearch';
import type { Region } from '../Region';

export interface NamedRegion {
  /** In the app's language. */
  name: string;
  region: Region;
}

export const mainland = (): NamedRegion[] => named(domesticCityCodes());
export const overseas = (): NamedRegion[] => named(internationalCityCodes());

/** By letter. The table stands in the order of its codes: names that an alphabet orders come in its order. */
export function groupRegions(regions: readonly NamedRegion[]): Map<string, NamedRegion[]> {
  const isTranslated = regions.some(({ name, region }) => name !== region.name);
  return groupCityCodesByInitial(
    isTranslated ? [...regions].sort((one, other) => one.name.localeCompare(other.name, 'en')) : regions,
  );
}

/** Many write it out; the names here go without it, as in 北京 and 广西. */
const KIND = /(?<=..)(省|市|特别行政区|(壮族|回族|维吾尔)?自治区)$/;

/** By a part of a name, of its sound in Latin letters ("bei jing", "beijing", "bj"), or of its code. */
export function findRegions(text: string, regions: readonly NamedRegion[]): NamedRegion[] {
  const wanted = foldForSearch(text.replace(KIND, ''));
  return regions.filter(({ name, region }) => {
    const sound = sounds[region.name] ?? '';
    const initials = sound.replace(/(\w)\w* ?/g, '$1');
    return [name, region.name, region.adminCode, sound, sound.replaceAll(' ', ''), initials].some((form) =>
      foldForSearch(form).includes(wanted),
    );
  });
}

const sounds: Readonly<Record<string, string>> = pinyin;

/** Some regions go by two names in Chinese that are one in another language. */
function named(regions: readonly Region[]): NamedRegion[] {
  const byName = new Map<string, NamedRegion>();
  for (const region of regions) {
    const name = regionName(region.name);
    if (!byName.has(name)) byName.set(name, { name, region });
  }
  return [...byName.values()];
}

/*
 * Checks how areas are found by name and by the user's position. The names are looked up in the
 * list from `allCountries`, while the replies about the position come from a fake back end.
 */
import { describe, expect, it } from 'vitest';
import type { Area } from '@/api/schema/gen/system/v1/system_pb';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { domesticCityCodes, internationalCityCodes } from '@/regions/cityCodes';
import { startTestApp } from '@/test/startTestApp';
import { allCountries, findLargestArea, locateUserArea } from './regions';

const namesOf = (path: readonly Area[]) => path.map(({ name }) => name);

describe('findLargestArea', () => {
  it.each([
    ['a city', '深圳', ['中国', '广东', '深圳']],
    ['the country rather than a province with the same name', '卢森堡', ['卢森堡']],
    ['nothing for a different spelling', '深圳市', []],
  ])('finds %s', async (_, name, path) => {
    expect(namesOf(findLargestArea(await allCountries(), name))).toEqual(path);
  });
});

// The lookup by name is enough for a region only if the path ends at a country or a Chinese
// province. In China a path may thus have two areas and elsewhere one. ['中国', '吉林'] passes, but
// ['中国', '吉林', '吉林'] would be listed as an error.
it('no region that the server returns for a position is mistaken for a city with the same name', async () => {
  const areas = await allCountries();
  const regions = [...domesticCityCodes(), ...internationalCityCodes()];
  const paths = regions.map(({ name }) => namesOf(findLargestArea(areas, name)));
  const isProvince = ([country]: string[]) => country === '中国';
  expect(paths.filter((path) => path.length > (isProvince(path) ? 2 : 1))).toEqual([]);
  expect(paths).toContainEqual(['中国', '吉林']);
});

// The code is compared first. Both places called Manchester have "MAN", so there the country from
// the second request decides. No area has the code "440300", so the areas with that name all
// remain candidates.
describe('locateUserArea', () => {
  it.each([
    ['London in England, not in Canada', 'LON', ['英国', '英格兰', '伦敦']],
    ['Manchester in England, not in Jamaica', 'MAN', ['英国', '英格兰', '曼彻斯特']],
    ['Manchester in Jamaica, not in England', 'MAN', ['牙买加', '曼彻斯特']],
    ['the city of Beihai', '5', ['中国', '广西', '北海']],
    ['the city of Jilin, not the province', '2', ['中国', '吉林', '吉林']],
    ['Shenzhen by a code that the app’s table doesn’t contain', '440300', ['中国', '广东', '深圳']],
  ])('finds %s', async (_, districtCode, path) => {
    // The coordinates are the same in each case. Only the replies below differ, so they alone
    // determine the result.
    const { services } = await startTestApp({
      preferences: { location_latitude: 51.5, location_longtitude: -0.12 },
      backEnd: (router) =>
        router.service(Online, {
          getCityByGeo: () => ({ cityName: path.at(-1), districtCode }),
          getAdminCodeByGeo: () => ({ name: path[0] }),
        }),
    });
    expect(namesOf(await locateUserArea(services))).toEqual(path);
  });
});

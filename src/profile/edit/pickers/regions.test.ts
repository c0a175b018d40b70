import { expect, it } from 'vitest';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { startTestApp } from '@/start/startTestApp';
import { findRegionPath, locateRegion, worldRegions } from './regions';

it('finds the path from a country to a city by the city’s full name', async () => {
  const regions = await worldRegions();
  const pathTo = (name: string) => findRegionPath(regions, name).map((area) => area.name);
  expect(pathTo('深圳')).toEqual(['中国', '广东', '深圳']);
  expect(pathTo('深圳市')).toEqual([]);
  expect(pathTo('卢森堡')).toEqual(['卢森堡']);
});

it.each([
  ['LON', ['英国', '英格兰', '伦敦']],
  ['MAN', ['英国', '英格兰', '曼彻斯特']],
  ['MAN', ['牙买加', '曼彻斯特']],
  ['5', ['中国', '广西', '北海']],
  ['2', ['中国', '吉林', '吉林']],
  ['440300', ['中国', '广东', '深圳']],
])(
  'suggests the area with the city code %s if several areas have the name of the user’s city',
  async (districtCode, path) => {
    const { services } = await startTestApp({
      preferences: { location_latitude: 51.5, location_longtitude: -0.12 },
      backEnd: (router) =>
        router.service(Online, {
          getCityByGeo: () => ({ cityName: path.at(-1), districtCode }),
          getAdminCodeByGeo: () => ({ name: path[0] }),
        }),
    });
    expect((await locateRegion(services)).map(({ name }) => name)).toEqual(path);
  },
);

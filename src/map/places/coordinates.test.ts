import { expect, test } from 'vitest';
import { isInChina, isOnEarth, orShanghai, toBaiduMaps, toChinaMaps } from './coordinates';

const at = (longitude: number, latitude: number) => ({ latitude, longitude });

test.each([
  ['Beijing', at(116.397428, 39.90923), at(116.403672, 39.910634), at(116.410044, 39.916973)],
  ['Tokyo', at(139.6917, 35.6895), at(139.6917, 35.6895), at(139.698123, 35.695845)],
  ['a place on the border', at(135.05, 30), at(135.05, 30), undefined],
  ['the middle of nowhere', at(0, 0), at(0, 0), at(0.0065, 0.006)],
])('maps of China show %s where it is', (_, place, inChina, atBaidu) => {
  const shown = (position: typeof place) =>
    at(Number(position.longitude.toFixed(6)), Number(position.latitude.toFixed(6)));
  expect(shown(toChinaMaps(place))).toEqual(inChina);
  if (atBaidu) expect(shown(toBaiduMaps(place))).toEqual(atBaidu);
});

test('positions from outside may be none', () => {
  expect(isInChina(at(135.05, 18.1))).toBe(true);
  expect(isInChina(at(135.05, 53.331))).toBe(false);
  expect(isOnEarth(at(180, -90))).toBe(true);
  expect(isOnEarth(at(Number.NaN, 0))).toBe(false);
  expect(orShanghai(at(Number.POSITIVE_INFINITY, 90.5))).toEqual(at(121.4737, 31.2304));
  expect(orShanghai(at(0, 0))).toEqual(at(121.4737, 31.2304));
  expect(orShanghai(at(180, -90))).toEqual(at(180, -90));
});

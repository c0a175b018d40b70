/*
 * Checks the conversions from GPS coordinates, the rectangle of the Chinese place search and the
 * fallback to Shanghai, using fixed positions and expected results.
 */
import { expect, test } from 'vitest';
import { isInChina, isOnEarth, orShanghai, toBd09, toGcj02 } from './coordinates';

const at = (longitude: number, latitude: number) => ({ latitude, longitude });

// The place on the border shows that the limits of `toGcj02` are exclusive: at longitude 135.05,
// nothing is shifted. Its `undefined` skips the check for Baidu. The point 0, 0 isolates Baidu's
// constant offset of 0.0065 and 0.006.
test.each([
  ['Beijing', at(116.397428, 39.90923), at(116.403672, 39.910634), at(116.410044, 39.916973)],
  ['Tokyo', at(139.6917, 35.6895), at(139.6917, 35.6895), at(139.698123, 35.695845)],
  ['a place on the border', at(135.05, 30), at(135.05, 30), undefined],
  ['the point 0, 0', at(0, 0), at(0, 0), at(0.0065, 0.006)],
])('the coordinates of %s are converted for Chinese maps and for Baidu', (_, place, gcj02, bd09) => {
  const rounded = (position: typeof place) =>
    at(Number(position.longitude.toFixed(6)), Number(position.latitude.toFixed(6)));
  expect(rounded(toGcj02(place))).toEqual(gcj02);
  if (bd09) expect(rounded(toBd09(place))).toEqual(bd09);
});

test('isInChina accepts only positions within a rectangle around China', () => {
  // This rectangle includes its edges, so 135.05 passes here although `toGcj02` no longer shifts
  // it.
  expect(isInChina(at(135.05, 18.1))).toBe(true);
  expect(isInChina(at(135.05, 53.331))).toBe(false);
});

test('the app uses Shanghai if the phone’s position is missing or invalid', () => {
  expect(isOnEarth(at(180, -90))).toBe(true);
  expect(isOnEarth(at(Number.NaN, 0))).toBe(false);
  expect(orShanghai(at(Number.POSITIVE_INFINITY, 90.5))).toEqual(at(121.4737, 31.2304));
  // Two zeros count as a missing position, although `isOnEarth` accepts them.
  expect(orShanghai(at(0, 0))).toEqual(at(121.4737, 31.2304));
  expect(orShanghai(at(180, -90))).toEqual(at(180, -90));
});

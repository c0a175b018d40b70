/*
 * Pins down the numbers behind the crowding rules of the map: the distance between people per
 * zoom, the marker limit per memory size, and how places at one address are spread.
 */
import { expect, it } from 'vitest';
import { distanceBetween } from '../distances';
import { maxMarkers, minDistanceM, spreadPlaces } from './declutter';

// The distance drops sharply just past zoom 8 and zoom 14: from 40,000 m to 6750 m, and from 300 m
// to 67.5 m.
it.each([
  [6, 80_000],
  [8, 40_000],
  [8.5, 6750],
  [11, 3000],
  [14, 300],
  [14.5, 67.5],
  [17, 30],
])('at zoom %d, people on the map are at least %d m apart', (zoom, meters) => {
  expect(minDistanceM(zoom)).toBe(meters);
});

// Fractions are dropped, so 4.7 counts as 4 and gives 40. Zero counts as 8, but an unlisted size
// such as 3 gets the highest limit.
it.each([
  [20, '2 GB', 2],
  [40, '4.7 GB', 4.7],
  [80, '8 GB', 8],
  [80, 'an unknown amount of memory', 0],
  [100, '10 GB', 10],
  [120, '12 GB', 12],
  [120, 'an unexpected amount of memory', 3],
])('the map keeps up to %d people on a phone with %s', (count, _, gigabytes) => {
  expect(maxMarkers(gigabytes)).toBe(count);
});

const building = { latitude: 31.23, longitude: 121.47 };
const placesInBuilding = [1, 2, 3].map((id) => ({ id, ...building }));
const placeNextDoor = { id: 4, latitude: 31.232, longitude: 121.47 };
const places = [...placesInBuilding, placeNextDoor];

it('a place with an invalid position doesn’t keep the map from showing the other places', () => {
  const invalidPlace = { id: 5, latitude: Number.NaN, longitude: Number.NaN };
  // Six is all of the input, 1 + 4 + 1: the invalid places stay in the result too.
  expect(spreadPlaces([invalidPlace, ...places, invalidPlace], 17)).toHaveLength(6);
});

it('places in the same building share one position while the map is zoomed out', () => {
  expect(spreadPlaces(places, 14)).toEqual(places);
});

it('places in the same building are shown side by side when the map is zoomed in', () => {
  const [first, second, third, nextDoor] = spreadPlaces(places, 17);
  expect(first).toEqual(placesInBuilding[0]);
  expect(nextDoor).toEqual(placeNextDoor);
  const gaps = [
    distanceBetween(first!, second!),
    distanceBetween(first!, third!),
    distanceBetween(second!, third!),
  ];
  // The minimum is 45 pixels. At this zoom, a pixel is about one meter.
  expect(Math.min(...gaps)).toBeGreaterThan(40);
  // The place next door is about 220 m away, so the spread places stay clearly closer to their own
  // building.
  expect(Math.max(...gaps)).toBeLessThan(100);
});

/*
 * Sends searches to a shared test backend in the formats of two services, one for China and one
 * for the rest of the world. Each group has its own helper that builds the request and unpacks the
 * list of places. The expected numbers depend on how shops are invented around a position.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { distanceKm } from '../places/regions';
import { TestBackend } from '../testBackend';

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
});
afterAll(() => server.end());

describe('the place search in China', () => {
  async function search(
    keyWord: string,
    pointLonlat = '121.0,31.2',
  ): Promise<{ name: string; lonlat: string }[]> {
    // Longitude comes first in `pointLonlat`, and in the `lonlat` of each result.
    const postStr = encodeURIComponent(JSON.stringify({ keyWord, pointLonlat }));
    const response = await fetch(`${server.web}/search/v2/search?postStr=${postStr}&type=query&tk=x`);
    return ((await response.json()) as { pois: { name: string; lonlat: string }[] }).pois;
  }

  test('finds a city', async () => {
    const [first] = await search('深圳');
    expect(first).toMatchObject({ name: '深圳', lonlat: expect.stringMatching(/^114\.\d+,22\.\d+$/) });
  });

  test('returns nearby places if the search field is empty', async () => {
    // The place search requires a keyword, so the app sends this word if the field is empty.
    expect(await search('门')).toHaveLength(10);
  });

  test('returns the same places in the same positions after the user has walked a few steps', async () => {
    const positionsFrom = async (here: string) =>
      (await search('门', here)).map(({ name, lonlat }) => `${name} ${lonlat}`);
    // Both positions round to the same cell of 0.01 degrees (31.2002 / 0.01 is about 3120), so
    // they get the same shops. The order must match too, although it depends on the exact
    // position.
    expect(await positionsFrom('121.0001,31.2002')).toEqual(await positionsFrom('121.0,31.2'));
  });

  test('returns the nearest places first', async () => {
    // This is 0.004 degrees off the middle of the cell in both directions. Shops are invented from
    // the middle outwards, so that order alone wouldn't be enough here.
    const here = { lat: 31.204, lng: 121.004 };
    const distances = (await search('门', `${here.lng},${here.lat}`)).map(({ lonlat }) => {
      const [lng, lat] = lonlat.split(',').map(Number);
      return distanceKm(here, { lat: lat!, lng: lng! });
    });
    // `sort` works in place. Without the copy, the array would be compared with itself.
    expect(distances).toEqual([...distances].sort((one, other) => one - other));
  });
});

describe('the place search outside China', () => {
  interface FoundPlace {
    displayName: { text: string };
    location: { latitude: number };
  }

  async function search(textQuery: string): Promise<FoundPlace[]> {
    const locationBias = { circle: { center: { latitude: 51.5, longitude: 0 } } };
    const body = JSON.stringify({ textQuery, locationBias });
    const response = await fetch(`${server.web}/search/v1/places:searchText`, { method: 'POST', body });
    return ((await response.json()) as { places: FoundPlace[] }).places;
  }

  test('finds a city by the beginning of its name, ignoring accents and case', async () => {
    expect((await search('são pau'))[0]).toMatchObject({ displayName: { text: 'São Paulo' } });
  });

  test('returns nearby places if the search field is empty', async () => {
    // The place search requires a keyword, so the app sends this word if the field is empty.
    const places = await search('door');
    expect(places).toHaveLength(10);
    // The tolerance is 0.05 degrees. The farthest of the ten shops is 10 * 0.0012 = 0.012 degrees
    // from the middle of the cell.
    for (const { location } of places) expect(location.latitude).toBeCloseTo(51.5, 1);
  });
});

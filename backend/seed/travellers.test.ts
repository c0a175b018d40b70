/*
 * Runs populateNearby directly against a fresh test server and reads the results mostly through
 * the search service, as a client would. Each test gets its own server and user, so no people or
 * places carry over and exact counts are possible.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Club, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { Search } from '@/api/schema/gen/search/v1/search_pb';
import type { Position } from '../places/regions';
import { TestBackend, type TestUser } from '../testBackend';
import { populateNearby } from './travellers';

const berlin = { lat: 52.52, lng: 13.4 };

let server: TestBackend;
let user: TestUser;
beforeEach(async () => {
  server = await TestBackend.start();
  user = server.createUser();
});
afterEach(() => server.end());

const callerIn = (position: Position) =>
  ({ userId: user.id, token: user.token, language: 'en', position }) as const;

describe('if no other users are nearby, the server', () => {
  const findNearby = async (filter = {}) => {
    const request = { ...berlin, page: 1, pageSize: 30, ...filter };
    return (await server.client(Search, user.token).queryNearbyUser(request)).list;
  };

  test('creates demo users and places nearby', async () => {
    await populateNearby(server.backend)(callerIn(berlin));
    // Ten locals plus four foreigners. The page size of 30 leaves room for a surplus to show.
    expect(await findNearby()).toHaveLength(14);
    const request = { ...berlin, adminCode: '276', page: 1, pageSize: 10 };
    const { list: places } = await server.client(Search, user.token).queryClubByCodeAndGeo(request);
    // One address for each of the five demo places. Outside China it is the city's English name.
    expect(places.map(({ locationAddress }) => locationAddress)).toEqual(Array(5).fill('Berlin'));
  });

  test('creates enough demo users who are online', async () => {
    await populateNearby(server.backend)(callerIn(berlin));
    // Seven is half of 14: people with an even index get a very recent presence, the others only
    // by chance.
    expect((await findNearby({ isActive: true })).length).toBeGreaterThanOrEqual(7);
  });

  test('creates the demo users only once, even if the app sends parallel requests', async () => {
    // Both calls share this function, because each call of populateNearby makes its own map of
    // checks.
    const populate = populateNearby(server.backend);
    await Promise.all([populate(callerIn(berlin)), populate(callerIn(berlin))]);
    expect(await findNearby()).toHaveLength(14);
  });
});

test('creating demo places doesn’t change the existing places', async () => {
  const form = { name: 'Café', placeCategory: PlaceCategory.LEISURE, lat: 31.2, lng: 121.4 };
  await server.client(Club, user.token).applyClub(form);
  // Read before populating, while the café is the only place.
  const [café] = [...server.backend.places.all.values()];
  await populateNearby(server.backend)(callerIn(berlin));
  expect(server.backend.places.get(café!.id)).toEqual(café);
});

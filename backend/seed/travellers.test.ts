import { afterAll, beforeAll, expect, test } from 'vitest';
import { Club, PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { Search } from '@/api/schema/gen/search/v1/search_pb';
import { TestBackend } from '../testBackend';
import { populateNearby } from './travellers';

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
});
afterAll(() => server.end());

test('a user without anybody nearby gets demo users and places there, and existing places don’t move', async () => {
  const { id, token } = server.createUser();
  const café = { name: 'Café', placeCategory: PlaceCategory.LEISURE, lat: 31.2, lng: 121.4 };
  await server.client(Club, token).applyClub({ ...café, locationAddress: 'Shanghai' });
  const before = [...server.backend.clubs.all.values()];

  const berlin = { lat: 52.52, lng: 13.4 };
  const populate = populateNearby(server.backend);
  const visitor = { userId: id, token, language: 'en', position: berlin } as const;
  await Promise.all([populate(visitor), populate(visitor)]);
  expect([...server.backend.clubs.all.values()].slice(0, 1)).toEqual(before);
  const search = server.client(Search, token);
  const { list } = await search.queryNearbyUser({ ...berlin, page: 1, pageSize: 30 });
  expect(list).toHaveLength(14);
  const places = await search.queryClubByCodeAndGeo({ ...berlin, adminCode: '276', page: 1, pageSize: 10 });
  expect(places.list.map(({ locationAddress }) => locationAddress)).toEqual(Array(5).fill('Berlin'));
});

/*
 * Tests that a list taken over from the City tab, and complete without any request, still gets new
 * distances from the server.
 */
import { create } from '@bufbuild/protobuf';
import { expect, it } from 'vitest';
import { ClubInfoSchema, Search } from '@/api/schema/gen/search/v1/search_pb';
import { openController } from '@/app/navigation/testPage';
import { startTestApp } from '@/test/startTestApp';
import { PlaceListController } from './PlaceListController';

it('the list of a region’s places updates their distances when the user travels, even if there are only a few places', async () => {
  const place = create(ClubInfoSchema, { id: 1, distance: '2.00km' });
  const { services, calls } = await startTestApp({
    preferences: { token: crypto.randomUUID(), location_latitude: 30.2, location_longtitude: 120.1 },
    backEnd: (router) =>
      router.service(Search, { queryClubByCodeAndGeo: () => ({ list: [{ ...place, distance: '9.00km' }] }) }),
  });
  const { controller } = openController(() => new PlaceListController(services, '330000', [place]));
  const { places } = controller;
  await expect.poll(() => places.more).toBe('ended');
  // One place is fewer than the City tab's limit, so the first load ends with the given list.
  expect(calls).toEqual([]);
  // Now that the list has loaded, the same `load` asks the server instead.
  void services.store.setDouble('location_latitude', 30.3);
  await expect.poll(() => places.items[0]?.distance).toBe('9.00km');
});

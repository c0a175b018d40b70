/*
 * Tests the controller of a place's page against a fake back end whose replies change between
 * loads. Covered are a place that closes, a user who travels, and the events that reload an open
 * page. Tests that call `load` themselves can await it; those that go through `openController`
 * have to poll, because the controller starts its loads without handing out their promises.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import { PlaceStatus } from '@/api/client/club';
import { Club } from '@/api/schema/gen/club/v1/club_pb';
import { openController } from '@/app/navigation/testPage';
import { addFootprint, readFootprints } from '@/app/stores/footprints';
import { startTestApp } from '@/test/startTestApp';
import { PlaceController } from './PlaceController';

it('a place that closes while its page is open is marked as closed, not removed', async () => {
  // The handler reads this flag on each request, so flipping it closes the place between the two
  // loads.
  let isOpen = true;
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    backEnd: (router) =>
      router.service(Club, {
        getClubDetail() {
          if (!isOpen) throw new ConnectError('已下线', Code.NotFound);
          return { clubId: 7, name: 'Harbour', status: PlaceStatus.NORMAL };
        },
      }),
  });
  const place = new PlaceController(services, 7);
  await place.load();
  isOpen = false;
  await place.load();
  // The name still comes from the first reply, whose status was NORMAL. The controller replaces
  // just the status once the server reports the place as not found.
  expect(place.detail).toMatchObject({ name: 'Harbour', status: PlaceStatus.OFFLINE });
});

it('the page of a place updates the distance when the user moves, without recording a new visit', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7', location_latitude: 31.2, location_longtitude: 121.4 },
    backEnd: (router) =>
      router.service(Club, {
        // The distance depends on the latitude in the request: 31.2 gives 12km, any other value
        // 0.2km. The new text therefore proves that a request with the new position was made.
        getClubDetail: ({ latitude }) => ({ clubId: 7, distance: latitude === 31.2 ? '12km' : '0.2km' }),
      }),
  });
  const { controller } = openController(() => new PlaceController(services, 7));
  const visitedPlaces = async () => (await readFootprints(services, 'club')).map(({ club_id }) => club_id);
  // Waits until the visit to 7 is stored. Otherwise 8 could be added before it, and the order
  // checked at the end would mean nothing.
  await vi.waitFor(async () => expect(await visitedPlaces()).toEqual([7]));
  expect(controller.detail?.distance).toBe('12km');
  // In the meantime, the user visits another place.
  await addFootprint(services, 'club', { club_id: 8 });
  void services.store.setDouble('location_latitude', 31.3);
  await vi.waitFor(() => expect(controller.detail?.distance).toBe('0.2km'));
  // Unlike the reload above, this one can be awaited until a visit would have been stored.
  await controller.load();
  // The latest visit comes first. Place 7 stays behind 8 because the reloads didn't record it
  // again.
  expect(await visitedPlaces()).toEqual([8, 7]);
});

describe('the open page of a place is reloaded', () => {
  async function openPlace() {
    // The handler returns this same object each time, so a changed phone number reaches the page
    // with the next load only.
    const detail = { clubId: 7, contactPhone: 'old number' };
    const { services, enterState } = await startTestApp({
      preferences: { token: 'token-7' },
      backEnd: (router) => router.service(Club, { getClubDetail: () => detail }),
    });
    const { controller } = openController(() => new PlaceController(services, 7));
    const expectPhone = (number: string) =>
      vi.waitFor(() => expect(controller.detail?.contactPhone).toBe(number));
    // The first load must be finished before the number changes, or the page might never show the
    // old one.
    await expectPhone('old number');
    detail.contactPhone = 'new number';
    return { controller, enterState, expectPhone };
  }

  it('when the user returns to the app after an hour', async () => {
    const { enterState, expectPhone } = await openPlace();
    enterState('hidden');
    // The clock is an hour ahead only while 'resumed' is handled, which is when the page's age
    // matters.
    const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
    enterState('resumed');
    now.mockRestore();
    await expectPhone('new number');
  });

  it('when the user opens a link to the same place', async () => {
    const { controller, expectPhone } = await openPlace();
    // Calls the handler directly instead of opening a link.
    controller.onReopen();
    await expectPhone('new number');
  });
});

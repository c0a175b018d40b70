import { Code, ConnectError } from '@connectrpc/connect';
import { expect, it, vi } from 'vitest';
import { PlaceStatus } from '@/api/client/club';
import { Club } from '@/api/schema/gen/club/v1/club_pb';
import { openController } from '@/app/navigation/testPage';
import { addFootprint, readFootprints } from '@/app/stores/footprints';
import { startTestApp } from '@/start/startTestApp';
import { PlaceController } from './PlaceController';

it('still shows a place that has closed since the last visit, but marks it as closed', async () => {
  let isOpen = true;
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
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
  expect(place.detail).toMatchObject({ name: 'Harbour', status: PlaceStatus.OFFLINE });
});

it('updates the distance while the user travels, without counting another visit', async () => {
  const { services } = await startTestApp({
    preferences: { token: crypto.randomUUID(), location_latitude: 31.2, location_longtitude: 121.4 },
    backEnd: (router) =>
      router.service(Club, {
        getClubDetail: ({ latitude }) => ({ clubId: 7, distance: latitude === 31.2 ? '12km' : '0.2km' }),
      }),
  });
  const { controller } = openController(() => new PlaceController(services, 7));
  const visited = async () => (await readFootprints(services, 'club')).map(({ club_id }) => club_id);
  await vi.waitFor(async () => expect(await visited()).toEqual([7]));
  expect(controller.detail?.distance).toBe('12km');
  // In the meantime, the user visits another place.
  await addFootprint(services, 'club', { club_id: 8 });
  void services.store.setDouble('location_latitude', 31.3);
  await vi.waitFor(() => expect(controller.detail?.distance).toBe('0.2km'));
  expect(await visited()).toEqual([8, 7]);
});

it('reloads an open place after an hour in the background, and when a link leads to it again', async () => {
  let phone = 'old';
  const { services, enterState } = await startTestApp({
    preferences: { token: crypto.randomUUID() },
    backEnd: (router) => router.service(Club, { getClubDetail: () => ({ clubId: 7, contactPhone: phone }) }),
  });
  const { controller } = openController(() => new PlaceController(services, 7));
  const expectPhone = (text: string) => vi.waitFor(() => expect(controller.detail?.contactPhone).toBe(text));
  await expectPhone('old');
  phone = 'of this morning';
  enterState('hidden');
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
  enterState('resumed');
  now.mockRestore();
  await expectPhone('of this morning');
  phone = 'newest';
  controller.onReopen();
  await expectPhone('newest');
});

import { expect, it, vi } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { AppWorld, eventually } from '@/im/service/testWorld';
import { PeopleBrowser } from '@/people/nearby/PeopleBrowser';
import { peopleOf } from '@/people/People';
import { nearbyFilterOf } from '../stores';
import { makeNearbyList } from './makeNearbyList';

it('reloads the nearby list after the user has travelled, after an hour away, and for another filter', async () => {
  const world = await AppWorld.start();
  const [ann, ben] = [world.person('安'), world.person('本')];
  world.backend.users.setPresence(ben.id, Date.now(), { lat: 31.2, lng: 121.4 });
  const { services, network, enterState } = await world.startApp(ann);
  const { users } = openController(
    () => new PeopleBrowser(services, (filter) => makeNearbyList(services, filter)),
  ).controller;
  const distances = () => users.items.map(({ userId }) => peopleOf(services).get(userId).distance);
  await eventually(() => expect(distances()).toEqual(['']));
  void services.store.setDouble('location_longtitude', 121.41);
  const moveTo = (latitude: number) => void services.store.setDouble('location_latitude', latitude);
  moveTo(31.21);
  await eventually(() => expect(distances()).toEqual(['1.2km']));
  moveTo(31.25);
  await eventually(() => expect(distances()).toEqual(['5.5km']));
  // Two short movements add up to more than 500 m.
  for (const latitude of [31.254, 31.258]) moveTo(latitude);
  await eventually(() => expect(distances()).toEqual(['6.4km']));
  enterState('hidden');
  world.backend.users.setPresence(ben.id, Date.now(), { lat: 31.258, lng: 121.41 });
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
  enterState('resumed');
  now.mockRestore();
  await eventually(() => expect(distances()).toEqual(['0.4km']));

  network.fault = 'offline';
  const filter = nearbyFilterOf(services);
  filter.change({ ...filter.current, isOpen: true, isVerified: true });
  await eventually(() => expect(users).toMatchObject({ items: [], failed: true }));
  network.repair();
  await world.end();
});

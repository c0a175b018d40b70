import { expect, it, vi } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { AppWorld, eventually } from '@/im/service/testWorld';
import { PeopleBrowser } from '@/people/nearby/PeopleBrowser';
import { peopleOf } from '@/people/People';
import { nearbyFilterOf } from '../stores';
import { makeNearbyList } from './makeNearbyList';

it('who is near is told once the phone has found its place, and anew after a journey, hours or with another filter', async () => {
  const world = await AppWorld.start();
  const [ann, ben] = [world.person('安'), world.person('本')];
  world.backend.users.setPresence(ben.id, Date.now(), { lat: 31.2, lng: 121.4 });
  const { services, network, enterState } = await world.startApp(ann);
  const { users } = openController(
    () => new PeopleBrowser(services, (filter) => makeNearbyList(services, filter)),
  ).controller;
  const shown = () => users.items.map(({ userId }) => peopleOf(services).get(userId).distance);
  await eventually(() => expect(shown()).toEqual(['']));
  void services.store.setDouble('location_longtitude', 121.41);
  const go = (latitude: number) => void services.store.setDouble('location_latitude', latitude);
  go(31.21);
  await eventually(() => expect(shown()).toEqual(['1.2km']));
  go(31.25);
  await eventually(() => expect(shown()).toEqual(['5.5km']));
  // On foot no step is a journey.
  for (const latitude of [31.254, 31.258]) go(latitude);
  await eventually(() => expect(shown()).toEqual(['6.4km']));
  enterState('hidden');
  world.backend.users.setPresence(ben.id, Date.now(), { lat: 31.258, lng: 121.41 });
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
  enterState('resumed');
  now.mockRestore();
  await eventually(() => expect(shown()).toEqual(['0.4km']));

  network.fault = 'offline';
  const filter = nearbyFilterOf(services);
  filter.change({ ...filter.current, isOpen: true, isVerified: true });
  await eventually(() => expect(users).toMatchObject({ items: [], failed: true }));
  network.repair();
  await world.end();
});

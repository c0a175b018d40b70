import { expect, it } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { AppWorld, eventually } from '@/im/service/testWorld';
import { PeopleBrowser } from '@/people/nearby/PeopleBrowser';
import { peopleOf } from '@/people/People';
import { nearbyFilterOf } from '../stores';
import { makeNearbyList } from './makeNearbyList';

it('who is near is told once the phone has found its place, and anew after a journey or with another filter', async () => {
  const world = await AppWorld.start();
  const [ann, ben] = [world.person('安'), world.person('本')];
  world.backend.users.seen(ben.id, Date.now(), 31.2, 121.4);
  const { services, line } = await world.startApp(ann);
  const { users } = openController(
    () => new PeopleBrowser(services, (filter) => makeNearbyList(services, filter)),
  ).controller;
  const shown = () => users.items.map(({ userId }) => peopleOf(services).of(userId).distance);
  await eventually(() => expect(shown()).toEqual(['']));
  void services.store.setDouble('location_longtitude', 121.41);
  for (const [latitude, distance] of [
    [31.21, '1.2km'],
    [31.25, '5.5km'],
  ] as const) {
    void services.store.setDouble('location_latitude', latitude);
    await eventually(() => expect(shown()).toEqual([distance]));
  }

  line.trouble = 'offline';
  const filter = nearbyFilterOf(services);
  filter.change({ ...filter.current, isOpen: true, isVerified: true });
  await eventually(() => expect(users).toMatchObject({ items: [], failed: true }));
  line.mend();
  await world.end();
});

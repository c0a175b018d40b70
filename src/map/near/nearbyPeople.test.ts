/*
 * Tests when the list of nearby people reloads: after a move, after a long absence and after a
 * filter change. Each test opens the list through `openNearbyList`, which already waits for the
 * first result, then changes one condition and waits for the expected outcome. The position is
 * changed through the stored values, and the distance text shows which position was used.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { peopleOf } from '@/people/People';
import { AppWorld, eventually } from '@/test/testWorld';
import { nearbyFilterOf } from '../stores';
import { makeNearbyList } from './makeNearbyList';
import { PeopleBrowser } from './PeopleBrowser';

/** Opens the nearby list, 1.2 km from Ben. He is the only person near the user. */
async function openNearbyList({ isLocated = true } = {}) {
  const world = await AppWorld.start();
  const [ann, ben] = [world.person('安'), world.person('本')];
  world.backend.users.setPresence(ben.id, Date.now(), { lat: 31.2, lng: 121.4 });
  const app = await world.startApp(ann);
  // The network is repaired before the world ends, because the last test leaves it offline.
  onTestFinished(() => {
    app.network.repair();
    return world.end();
  });
  const { services } = app;
  /** Stores a position east of Ben, as if the phone had just been located there. */
  const moveTo = (latitude: number) => {
    // The longitude is the same in all calls, so later moves go straight north or south.
    void services.store.setDouble('location_longtitude', 121.41);
    void services.store.setDouble('location_latitude', latitude);
  };
  if (isLocated) moveTo(31.21);

  const { users } = openController(
    () => new PeopleBrowser(services, (filter) => makeNearbyList(services, filter)),
  ).controller;
  // The server reveals only Ben's approximate position, so the distance is approximate.
  const expectDistanceOfBen = (distance: string) =>
    eventually(() => {
      expect(users.items.map(({ userId }) => userId)).toEqual([ben.id]);
      expect(peopleOf(services).get(ben.id).distance).toBe(distance);
    });
  // Waits until the first load is complete, so that later expectations can't be met by it. Without
  // a position, Ben is listed with an empty distance.
  await expectDistanceOfBen(isLocated ? '1.2km' : '');
  return { ...app, world, ben, users, moveTo, expectDistanceOfBen };
}

it('the list of nearby people is reloaded when the user’s position is first known', async () => {
  const { moveTo, expectDistanceOfBen } = await openNearbyList({ isLocated: false });
  moveTo(31.21);
  await expectDistanceOfBen('1.2km');
});

it('the list of nearby people is reloaded when the user has moved several kilometers', async () => {
  const { moveTo, expectDistanceOfBen } = await openNearbyList();
  moveTo(31.25);
  await expectDistanceOfBen('5.5km');
});

it('the list of nearby people is reloaded when several short moves add up to over 500 m', async () => {
  const { moveTo, expectDistanceOfBen } = await openNearbyList();
  // From 31.21 to 31.25 is 0.04 degrees of latitude, about 4.4 km.
  moveTo(31.25);
  await expectDistanceOfBen('5.5km');
  // Each of these two steps is 0.004 degrees, about 445 m, and so below 500 m. Together they come
  // to about 890 m, which must cause a reload.
  moveTo(31.254);
  moveTo(31.258);
  await expectDistanceOfBen('6.4km');
});

it('the list of nearby people is reloaded when the user returns to the app after an hour', async () => {
  const { world, ben, enterState, expectDistanceOfBen } = await openNearbyList();
  enterState('hidden');
  // Ben moves while the app is hidden. The new distance can only appear if the list is loaded
  // again.
  world.backend.users.setPresence(ben.id, Date.now(), { lat: 31.21, lng: 121.41 });
  // The clock is one hour ahead only while the app resumes. It is restored right after that, so
  // the check of the list's age has to happen during `enterState`.
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000);
  enterState('resumed');
  now.mockRestore();
  await expectDistanceOfBen('0.3km');
});

it('changing the filter removes the old results from the list of nearby people, even offline', async () => {
  const { services, network, users } = await openNearbyList();
  // Offline, the reload can't bring new people. The list can therefore only become empty because
  // the filter change cleared it, and `failed` shows that the request was tried.
  network.fault = 'offline';
  const filter = nearbyFilterOf(services);
  filter.change({ ...filter.current, isOpen: true, isVerified: true });
  await eventually(() => expect(users).toMatchObject({ items: [], failed: true }));
});

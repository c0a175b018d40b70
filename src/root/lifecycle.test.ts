import { expect, it, onTestFinished, vi } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import { AppWorld, eventually } from '@/im/service/testWorld';
import { startTestApp } from '@/start/testApp';
import { trackLifecycle } from './lifecycle';

vi.setConfig({ testTimeout: 30_000 });

it('connects an account that comes after one that left while the app was away', async () => {
  navigator.register([{ name: '/login_login_main', load: async () => ({ default: () => null }) }]);
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  const ann = world.person('安');
  const { services, im, enterState, logIn } = await world.startApp(ann);
  await services.im.ensureStarted();
  const closeRoot = trackLifecycle(services);
  enterState('hidden');
  await services.currentUser.logout();
  closeRoot();
  enterState('resumed');

  await logIn(ann);
  trackLifecycle(services);
  await services.im.ensureStarted();
  await eventually(() => expect(im.connection.isSessionReady()).toBe(true));
});

it.each([true, false])('looks where a user is who has come back if he agreed to that: %s', async (agreed) => {
  const { services, calls, enterState } = await startTestApp({
    preferences: { permission_location: agreed },
  });
  const position = { latitude: 39.9, longitude: 116.4 };
  // As after a new installation: the phone remembers its own answer.
  Object.assign(services.device.positioning, { isAllowed: async () => true, locate: async () => position });
  trackLifecycle(services);
  enterState('hidden');
  enterState('resumed');
  await expect.poll(() => calls).toContain('SaveDataWithProvinceCode');
  expect(services.location.position).toEqual(agreed ? position : undefined);
});

it('a phone whose user has gone on to another one doesn’t say where he is, whatever it asks for', async () => {
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  const ann = world.person('安');
  const { services, im, enterState } = await world.startApp(ann);
  await services.im.ensureStarted();
  const place = () => {
    const { lat, lng } = world.backend.users.presence(ann.id)!;
    return [lat, lng];
  };
  const stand = (latitude: number) =>
    Promise.all([
      services.store.setDouble('location_latitude', latitude),
      services.store.setDouble('location_longtitude', 121.4),
    ]);
  await stand(31.2);
  await services.bans.refresh();
  expect(place()).toEqual([31.2, 121.4]);

  await world.join(ann);
  await eventually(() => expect(im.isUsedOnOtherDevice).toBe(true));
  await stand(39.9);
  trackLifecycle(services);
  for (const state of ['hidden', 'resumed'] as const) enterState(state);
  await services.currentUser.refreshCurrentUserIfSet();
  expect(place()).toEqual([31.2, 121.4]);
});

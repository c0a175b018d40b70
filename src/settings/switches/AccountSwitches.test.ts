import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ImUser } from '@/api/client/im';
import { UserSetting } from '@/api/client/user';
import { AppWorld, eventually, type Person, type TestApp } from '@/im/service/testWorld';
import { switchesOf } from './AccountSwitches';

let world: AppWorld;
let ann: Person;
let app: TestApp;

beforeEach(async () => {
  world = await AppWorld.start();
  ann = world.person('安');
  app = await world.startApp(ann);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await world.end();
});

const settings = () => world.backend.users.get(ann.id)!.settings;

it('are true on the server when the app is left, mute their notices, and go back when refused', async () => {
  const switches = switchesOf(app.services);
  const mute = vi.spyOn(ImUser, 'setMute');
  switches.turn('pushLike', true);
  await app.enterState('hidden');
  await eventually(() => expect(settings().pushLike).toBe(true));
  switches.turn('pushLike', false);
  switches.turn('hiddenMap', true);
  switches.turn('hiddenMap', false);
  expect(switches.isOn('pushLike')).toBe(false);
  const update = vi.spyOn(UserSetting, 'updateUserSetting');
  await app.enterState('hidden');
  await eventually(() => expect(update.mock.calls).toEqual([[{ pushLike: false }]]));
  await eventually(() => expect(settings().pushLike).toBe(false));
  await eventually(() => expect(mute.mock.lastCall).toEqual([true, 'QUON_PUSH_LIKE']));

  // The membership has ended, and the phone doesn't know yet.
  app.services.currentUser.profile.vipLevel = 1;
  switches.turn('hiddenOnline', true);
  expect(switches.isOn('hiddenOnline')).toBe(true);
  await app.enterState('hidden');
  await eventually(() => expect(switches.isOn('hiddenOnline')).toBe(false));
  expect(settings().hiddenOnline ?? false).toBe(false);
});

it('hide somebody with a single request for what was still off', async () => {
  const switches = switchesOf(app.services);
  await switches.turnOn(['hiddenMap']);
  const update = vi.spyOn(UserSetting, 'updateUserSetting');
  expect(await switches.turnOn(['hiddenMap', 'hiddenIncity', 'hiddenNearby'])).toBe(true);
  expect(update.mock.calls).toEqual([[{ hiddenIncity: true, hiddenNearby: true }]]);
  expect(switches.isOn('hiddenNearby')).toBe(true);
  expect(settings()).toMatchObject({ hiddenMap: true, hiddenIncity: true, hiddenNearby: true });
});

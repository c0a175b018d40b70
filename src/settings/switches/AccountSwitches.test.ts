import { autorun, runInAction } from 'mobx';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ImUser } from '@/api/client/im';
import { Backoff } from '@/api/client/untilReachable';
import { UserSetting } from '@/api/client/user';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { AppWorld, eventually, type Person, type TestApp } from '@/im/service/testWorld';
import { peopleOf } from '@/people/People';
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

const server = () => {
  const { settings, privacy } = world.backend.users.get(ann.id)!;
  return { ...settings, ...privacy };
};

it('turn on the server, at once where they protect somebody, with the notices that they silence', async () => {
  const switches = switchesOf(app.services);
  await switches.refresh();
  switches.turn('hiddenMap', true);
  switches.turn('pushLike', false);
  await eventually(() => expect(server().hiddenMap).toBe(true));
  expect(server().pushLike).toBe(true);
  const mute = vi.spyOn(ImUser, 'setMute');
  await mutationQueueOf(app.services).flush();
  expect([server().pushLike, mute.mock.calls]).toEqual([false, [[true, 'QUON_PUSH_LIKE']]]);

  // The membership has ended, and the phone doesn't know yet.
  runInAction(() => {
    app.services.currentUser.profile.vipLevel = 1;
  });
  switches.turn('hiddenOnline', true);
  expect(switches.isOn('hiddenOnline')).toBe(true);
  await eventually(() => expect(switches.isOn('hiddenOnline')).toBe(false));
  expect(server().hiddenOnline ?? false).toBe(false);
});

it('say nothing until they are known, and follow another phone when a page shows them', async () => {
  world.backend.faults.add({ path: '/user.v1.UserSetting/GetUserSetting', code: 14, count: 1 });
  const switches = switchesOf(app.services);
  await switches.refresh();
  expect(switches.isOn('hiddenMap')).toBe(undefined);
  const shown: unknown[] = [];
  const look = () => autorun(() => shown.push(switches.isOn('hiddenMap')));
  const leave = look();
  await eventually(() => expect(shown).toEqual([undefined, false]));
  leave();
  const { settings } = world.backend.users.get(ann.id)!;
  world.backend.users.patch(ann.id, { settings: { ...settings, hiddenMap: true } });
  look();
  await eventually(() => expect(shown).toEqual([undefined, false, false, true]));
});

it('are asked for less and less often while one of their two services fails', async () => {
  world.backend.faults.add({ path: '/user.v1.UserSetting/GetUserSetting', code: 13 });
  const wait = vi.spyOn(Backoff.prototype, 'wait').mockImplementation(() => new Promise(() => {}));
  const reset = vi.spyOn(Backoff.prototype, 'reset');
  await switchesOf(app.services).refresh();
  expect(wait).toHaveBeenCalled();
  for (const waiting of wait.mock.contexts) expect(reset.mock.contexts).not.toContain(waiting);
});

it('show what a membership that begins or ends has changed', async () => {
  const { memberships, users } = world.backend;
  const { settings } = users.get(ann.id)!;
  users.patch(ann.id, { settings: { ...settings, hiddenOnline: true } });
  const switches = switchesOf(app.services);
  await switches.refresh();
  expect(switches.isOn('hiddenOnline')).toBe(false);
  memberships.extend(ann.id, 1, 1, '');
  await app.services.currentUser.refreshMemberInfo();
  await eventually(() => expect(switches.isOn('hiddenOnline')).toBe(true));
});

it('take a member’s badge from his own page at once, also while the server still shows it', async () => {
  const people = peopleOf(app.services);
  const { currentUser } = app.services;
  await currentUser.refreshCurrentUserIfSet();
  const switches = switchesOf(app.services);
  await switches.refresh();
  runInAction(() => {
    currentUser.profile.vipLevel = 1;
  });
  const badge = () => people.get(ann.id).vipLevel;
  expect(badge()).toBe(1);
  switches.turn('showVip', false);
  expect(badge()).toBe(0);
  people.merge({ userId: ann.id, showVip: true });
  expect(badge()).toBe(0);
  world.backend.faults.add({ path: '/user.v1.UserSetting/UpdateUserSetting', code: 9, count: 1 });
  await mutationQueueOf(app.services).flush();
  expect(badge()).toBe(1);
});

it('stay as the user turned them when an older answer comes', async () => {
  const switches = switchesOf(app.services);
  await switches.refresh();
  const refreshing = switches.refresh();
  switches.turn('hiddenMap', true);
  await refreshing;
  expect(switches.isOn('hiddenMap')).toBe(true);
});

it('hide somebody when all that was off is on at the server', async () => {
  const switches = switchesOf(app.services);
  await switches.turnOn(['hiddenMap']);
  const update = vi.spyOn(UserSetting, 'updateUserSetting');
  expect(await switches.turnOn(['hiddenMap', 'hiddenIncity', 'hiddenNearby'])).toBe(true);
  expect(update.mock.calls).toEqual([[{ hiddenIncity: true }], [{ hiddenNearby: true }]]);
  expect(server()).toMatchObject({ hiddenMap: true, hiddenIncity: true, hiddenNearby: true });
});

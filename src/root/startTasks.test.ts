import type { Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { choicesOf } from '@/app/choices/Choices';
import { AppWorld, eventually, KeptOnPhone } from '@/im/service/testWorld';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import { runStartTasks } from './startTasks';

let world: AppWorld;
beforeEach(async () => {
  world = await AppWorld.start();
});
afterEach(() => world.end());

it('a name that the server refuses after its page has closed doesn’t stay on the phone', async () => {
  const ann = world.person('安');
  const { services } = await world.startApp(ann);
  const { currentUser } = services;
  await runStartTasks(services);
  currentUser.profile.nickname = '官方客服';
  await choicesOf(services).choose('profile', ann.id, { nickname: '官方客服' }, { nickname: '安' });
  await eventually(() => expect(currentUser.profile.nickname).toBe('安'));
});

it('a name that was saved without a network is still there at the next start', async () => {
  const ann = world.person('安');
  const kept = new KeptOnPhone();
  const { services } = await world.openApp(ann, { kept, offline: true });
  await choicesOf(services).choose('profile', ann.id, { nickname: '安安' }, { nickname: '安' });
  const next = await world.openApp(ann, { kept, offline: true });
  void runStartTasks(next.services);
  await eventually(() => expect(next.services.currentUser.profile.nickname).toBe('安安'));
});

it('a start asks once for the account’s switches', async () => {
  const told: string[] = [];
  const note: Interceptor = (next) => (call) => {
    told.push(call.method.name);
    return next(call);
  };
  const { services, im } = await world.openApp(world.person('安'), { interceptors: [note] });
  await runStartTasks(services);
  await eventually(() => expect(im.syncs).toBe(1));
  await eventually(() => expect(switchesOf(services).isOn('hiddenMap')).toBe(false));
  expect(told.filter((name) => name === 'GetUserSetting')).toHaveLength(1);
});

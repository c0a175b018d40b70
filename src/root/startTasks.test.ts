import type { Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { AppWorld, eventually, PhoneStorage } from '@/im/service/testWorld';
import { ProfileEditController } from '@/profile/edit/ProfileEditController';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import { runStartTasks } from './startTasks';

let world: AppWorld;
beforeEach(async () => {
  world = await AppWorld.start();
});
afterEach(() => world.end());

it('restores the old name if the server refuses the new one after the editor was closed, and keeps the input in the editor', async () => {
  const ann = world.person('安');
  const { services } = await world.startApp(ann);
  const { currentUser } = services;
  await runStartTasks(services);
  currentUser.profile.nickname = '官方客服';
  const typed = { nickname: '官方客服', intro: '周末徒步' };
  await mutationQueueOf(services).mutate('profile', ann.id, typed, { nickname: '安', intro: '' });
  await eventually(() => expect(currentUser.profile.nickname).toBe('安'));
  const { controller: editor } = openController(() => new ProfileEditController(services, () => {}));
  await eventually(() => expect(editor.profile).toMatchObject(typed));
  expect(editor.hasChanges).toBe(true);
});

it('shows a name that was saved offline after a restart', async () => {
  const ann = world.person('安');
  const phoneStorage = new PhoneStorage();
  const { services } = await world.openApp(ann, { phoneStorage, offline: true });
  await mutationQueueOf(services).mutate('profile', ann.id, { nickname: '安安' }, { nickname: '安' });
  const next = await world.openApp(ann, { phoneStorage, offline: true });
  void runStartTasks(next.services);
  await eventually(() => expect(next.services.currentUser.profile.nickname).toBe('安安'));
});

it('fetches the account’s settings once per start', async () => {
  const calls: string[] = [];
  const recordCalls: Interceptor = (next) => (call) => {
    calls.push(call.method.name);
    return next(call);
  };
  const { services, im } = await world.openApp(world.person('安'), { interceptors: [recordCalls] });
  await runStartTasks(services);
  await eventually(() => expect(im.syncCount).toBe(1));
  await eventually(() => expect(switchesOf(services).isOn('hiddenMap')).toBe(false));
  expect(calls.filter((name) => name === 'GetUserSetting')).toHaveLength(1);
});

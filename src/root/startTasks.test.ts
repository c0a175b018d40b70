/*
 * Checks the tasks that run when a signed-in user reaches the root screen: that they are
 * independent of each other, stop at a logout, and come in an order that keeps offline changes
 * intact. Simple cases use `startTestApp` with canned replies, while those that need a server's
 * decision use an `AppWorld`. Restarts are imitated by opening a second app with the same
 * `PhoneStorage`. `runStartTasks` waits just for the chat connection, so the effects of other
 * tasks are polled with `eventually`.
 */
import type { Interceptor } from '@connectrpc/connect';
import { expect, it, onTestFinished, vi } from 'vitest';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { openController } from '@/app/navigation/testPage';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { blockListOf } from '@/people/BlockList';
import { ProfileEditController } from '@/profile/edit/ProfileEditController';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import { trackTimers } from '@/start/testActions';
import { startTestApp } from '@/test/startTestApp';
import { AppWorld, chatListOf, eventually, PhoneStorage } from '@/test/testWorld';
import { failedPrecondition } from '../../backend/gateway/errors';
import { locateUser } from './locateUser';
import { runStartTasks } from './startTasks';

/**
 * Each test gets its own world, which ends with the test even if an expectation fails.
 */
async function startWorld(): Promise<AppWorld> {
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  return world;
}

it('a failed start task doesn’t stop the other start tasks', async () => {
  const { services, calls } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
  });
  // Otherwise, retries of this app would reach the back end of a later test.
  onTestFinished(() => services.currentUser.session.end(() => {}));
  // Breaks the one task that is awaited. Its rejection is caught and reported before the loop
  // continues, so the later tasks should still leave their traces in `calls`.
  vi.spyOn(services.im, 'ensureStarted').mockRejectedValueOnce(new Error('no IM server'));
  await runStartTasks(services);
  // The tasks overlap, so the check ignores their order and any additional calls.
  await eventually(() =>
    expect(calls).toEqual(
      expect.arrayContaining(['crash: no IM server', 'SaveDataWithProvinceCode', 'push', 'crash user 7']),
    ),
  );
});

it('start tasks that are still waiting for the chat server don’t run after a logout', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
  });
  // Keeps the awaited task open, so the loop stops there until the test resolves the connection.
  const connection = createDeferred<boolean>();
  vi.spyOn(services.im, 'ensureStarted').mockReturnValue(connection.promise);
  const initPushService = vi.spyOn(services.push, 'initPushService');
  const startingAll = runStartTasks(services);
  // The session must end before the connection resolves. The loop checks the signal ahead of each
  // task, and would otherwise go on to the push service.
  await services.currentUser.session.end(services.reportError);
  connection.resolve(false);
  // Now all tasks have started, except those that were skipped.
  await startingAll;
  expect(initPushService).not.toHaveBeenCalled();
});

it('a new account’s first position is sent to the server as soon as the phone knows the position', async () => {
  const firstSyncUserInfo = vi.fn((_position: object) => ({}));
  const { services } = await startTestApp({
    preferences: { token: 'token-7', first_register: true },
    backEnd: (router) => router.service(User, { firstSyncUserInfo }),
  });
  // Not awaited yet, because for a new account `locateUser` waits until a position is known. The
  // position is supplied afterwards, and only then can the promise resolve.
  const locating = locateUser(services);
  const position = { latitude: 39.9, longitude: 116.4 };
  Object.assign(services.device.positioning, { locate: async () => position });
  await services.location.locate();
  await locating;
  expect(firstSyncUserInfo.mock.lastCall![0]).toMatchObject({ Lat: 39.9, Lng: 116.4 });
  // The flag is removed after the server has accepted the position, so a later start doesn't treat
  // the account as new again.
  expect(services.store.has('first_register')).toBe(false);
});

/** Ann changes her name to one that the server refuses. The editor's page has already been closed. */
async function saveRefusedName() {
  const world = await startWorld();
  const ann = world.person('安');
  const { services } = await world.startApp(ann);
  // The tasks must run before the change, because the first one subscribes to profile changes and
  // arranges the reload and the draft for refused ones.
  await runStartTasks(services);
  const typed = { nickname: '官方客服', intro: '周末徒步' };
  await services.currentUser.changeProfile({ nickname: typed.nickname });
  expect(services.currentUser.profile.nickname).toBe(typed.nickname);
  // `mutate` queues the change for the server, with the old values in `from`. The call to
  // `changeProfile` above has already shown the new name locally.
  await mutationQueueOf(services).mutate('profile', ann.id, {
    from: { nickname: '安', intro: '' },
    to: typed,
  });
  return { services, typed };
}

it('the user’s old name is restored if the server rejects a new name', async () => {
  const { services } = await saveRefusedName();
  // The old name returns with the reloaded profile, which is requested one second after the server
  // has answered, so the test has to poll.
  await eventually(() => expect(services.currentUser.profile.nickname).toBe('安'));
});

it('the profile editor keeps changes that the server has rejected, so the user can correct them', async () => {
  const { services, typed } = await saveRefusedName();
  // The editor opens after the change was made, so its text can't come from an earlier editor. It
  // has to come from the draft kept on refusal.
  const { controller: editor } = openController(() => new ProfileEditController(services, () => {}));
  await eventually(() => expect(editor.profile).toMatchObject(typed));
  expect(editor.hasChanges).toBe(true);
});

it('the user’s own nickname keeps an offline change after a restart', async () => {
  const world = await startWorld();
  const ann = world.person('安');
  const phoneStorage = new PhoneStorage();
  const { services } = await world.openApp(ann, { phoneStorage, offline: true });
  // This first app never runs its start tasks, so the new name exists there just as a queued
  // change.
  await mutationQueueOf(services).mutate('profile', ann.id, {
    from: { nickname: '安' },
    to: { nickname: '安安' },
  });
  const next = await world.openApp(ann, { phoneStorage, offline: true });
  // Not awaited, because the tasks include waiting for the chat server and the app is offline. The
  // name depends on the first task, which comes before that wait.
  void runStartTasks(next.services);
  await eventually(() => expect(next.services.currentUser.profile.nickname).toBe('安安'));
});

it('a message that was deleted offline reappears if the server refuses the deletion after a restart', async () => {
  const world = await startWorld();
  const [ann, ben] = [world.person('安'), world.person('本')];
  world.say(ben, ann, 'hello');
  const phoneStorage = new PhoneStorage();
  const app = await world.startApp(ann, { phoneStorage });
  const [conversation] = await app.im.conversations.getAll();
  const kill = trackTimers();
  // From here on the deletion can't reach the server, so it stays queued for the next run.
  app.network.fault = 'offline';
  await app.im.mutations.delete(conversation!.lastMessage!);
  kill();
  await app.im.connection.disconnect();

  const refuse = () => {
    throw failedPrecondition('稍后再试', 'Try again later');
  };
  vi.spyOn(world.backend.messenger.actions, 'deleteMessages').mockImplementation(refuse);
  // The message database opens only after the server has answered the first requests.
  const databaseDelay = createDeferred<void>();
  // Keeps the real function, because the spy replaces the property and would otherwise call
  // itself.
  const openStore = phoneStorage.stores;
  vi.spyOn(phoneStorage, 'stores').mockImplementation(async (...account) => {
    await databaseDelay.promise;
    return openStore(...account);
  });
  const restarted = await world.openApp(ann, { phoneStorage });
  void runStartTasks(restarted.services);
  // Proves that the server is already answering while the database is still closed. A queued
  // deletion sent at this stage could be refused before there is a place to put the message back.
  await blockListOf(restarted.services).refresh();
  databaseDelay.resolve();
  // The message can reappear only if the queue is flushed after `ensureStarted`, as the order of
  // the start tasks demands.
  await eventually(async () => expect(await chatListOf(restarted)).toMatchObject([{ text: 'hello' }]));
});

it('the account’s settings are loaded only once per start', async () => {
  const calls: string[] = [];
  const recordCalls: Interceptor = (next) => (call) => {
    calls.push(call.method.name);
    return next(call);
  };
  const world = await startWorld();
  const ann = world.person('安');
  const { settings } = world.backend.users.get(ann.id)!;
  // Turns on one switch and keeps the other settings, so that the loaded value can be recognised
  // below.
  world.backend.users.patch(ann.id, { settings: { ...settings, hiddenMap: true } });
  const { services, im } = await world.openApp(ann, { interceptors: [recordCalls] });
  await runStartTasks(services);
  // Both the chat sync and the switches must be finished before the calls are counted. Counting
  // earlier could miss a second request for the settings.
  await eventually(() => expect(im.syncCount).toBe(1));
  await eventually(() => expect(switchesOf(services).isOn('hiddenMap')).toBe(true));
  expect(calls.filter((name) => name === 'GetUserSetting')).toHaveLength(1);
});

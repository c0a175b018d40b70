/*
 * Tests `ImLogin` alone, with a fake client whose connection is never ready and only records calls
 * of `connect`. Deferred replies hold a login at the gateway or at the database, so that a kick, a
 * reclaim or a logout can happen exactly in between. The tests then check what the login returns
 * and whether it has connected.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { ImOptions } from '@/im/client/ImOptions';
import { startTestApp } from '@/test/startTestApp';
import { ImLogin } from './ImLogin';

// The pauses between retries run on timers, so fake ones let minutes pass at once.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('the chat login is retried if the user’s profile or the message database can’t be loaded', async () => {
  // The first three profile requests fail and the fourth succeeds. Until the profile is loaded, a
  // login stops before it opens the database.
  let failures = 3;
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    backEnd(router) {
      router.service(User, {
        getProfile() {
          if (failures-- > 0) throw new ConnectError('Not now', Code.Internal);
          return { userId: 7, imUid: 'quon-7' };
        },
      });
      router.service(ImUser, { getConnInfoNew: () => ({ tcpAddr: 'im.quon:7', token: 'im-7' }) });
    },
  });
  const connect = vi.fn();
  // A login with a known user calls this twice, before and after the gateway's reply. Calls 1 and
  // 2 return false, so that login fails, and the next one succeeds with calls 3 and 4.
  const client = { options: new ImOptions(), connection: { isSessionReady: () => false, connect } };
  // Opening the database can fail, too, because its code is loaded over the network.
  const openStore = vi.fn(async () => openStore.mock.calls.length > 2);
  const login = new ImLogin(services, client, { openStore, onFailed() {} });
  expect(await login.run()).toBe(false);
  await vi.advanceTimersByTimeAsync(120_000);
  expect(connect).toHaveBeenCalledTimes(1);
});

/** Creates a login whose request for the server's address stays unanswered until `response` is resolved. */
async function startSlowLogin() {
  const response = createDeferred<{ tcpAddr: string; token: string }>();
  const getConnInfoNew = vi.fn(() => response.promise);
  const profile = { userId: 7, imUid: 'quon-7' };
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile },
    backEnd: (router) =>
      router.service(User, { getProfile: () => profile }).service(ImUser, { getConnInfoNew }),
  });
  const connection = { isSessionReady: () => false, connect: vi.fn() };
  const hooks = { openStore: vi.fn(async () => true), onFailed() {} };
  const login = new ImLogin(services, { options: new ImOptions(), connection }, hooks);
  return { services, login, connection, hooks, response, getConnInfoNew };
}

it('a phone that is starting doesn’t take the account back from another device that logs in meanwhile', async () => {
  const { login, connection, response, getConnInfoNew } = await startSlowLogin();
  const starting = login.run();
  // The kick must come after the login's first check of the state. Before it, the login would only
  // open the database and never ask the gateway.
  await vi.waitFor(() => expect(getConnInfoNew).toHaveBeenCalled());
  login.onKicked();
  response.resolve({ tcpAddr: 'im.quon:7', token: 'im-7' });
  // True means only that the database is open, not that the app has connected.
  expect(await starting).toBe(true);
  expect(connection.connect).not.toHaveBeenCalled();
});

it('the user can take the account back while the message database is still opening', async () => {
  const { login, connection, hooks, response } = await startSlowLogin();
  const opened = createDeferred<boolean>();
  hooks.openStore.mockReturnValue(opened.promise);
  login.onKicked();
  void login.run();
  const reclaiming = login.reclaimSession();
  // Open the database only after the reclaim has set the state back to 'normal'. The waiting login
  // then checks the state again and goes on to the gateway, and the reclaim shares its result.
  opened.resolve(true);
  response.resolve({ tcpAddr: 'im.quon:7', token: 'im-7' });
  expect(await reclaiming).toBe(true);
  expect(connection.connect).toHaveBeenCalledOnce();
});

it('a logout while the user takes the account back from another device doesn’t block the next login', async () => {
  navigator.pages.register([{ name: '/login_login_main', load: async () => ({ default: () => null }) }]);
  const { services, login, connection, response, getConnInfoNew } = await startSlowLogin();
  const { currentUser } = services;
  const reclaiming = login.reclaimSession();
  await vi.waitFor(() => expect(getConnInfoNew).toHaveBeenCalled());
  await currentUser.logout({ isAccountDeleted: true });
  // Makes the login forget the run that still waits for the gateway. Otherwise, the next `run`
  // would join it instead of starting its own.
  await login.end();
  response.resolve({ tcpAddr: 'im.quon:7', token: 'im-7' });
  expect(await reclaiming).toBe(false);

  await currentUser.setToken('token-8');
  await currentUser.refreshCurrentUserIfSet();
  await login.run();
  // The single call comes from the new login. The old one stopped when its reply arrived, because
  // its session had ended.
  expect(connection.connect).toHaveBeenCalledOnce();
});

/*
 * Checks over the API how long a login token keeps working and what a restart, a ban, a logout or
 * a deleted account does to it. Each test gets its own server, creates a user with a token and
 * calls `getProfile` as a cheap request that needs a valid session. Tests move time by raising
 * `clockOffset` instead of waiting.
 */
import { Code } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { Login, User } from '@/api/schema/gen/user/v1/user_pb';
import { HOUR, MINUTE } from '../clock';
import { errorWith, phone, TestLogins } from './testLogins';

let server: TestLogins;
beforeEach(async () => {
  server = await TestLogins.start();
});
afterEach(() => server.end());

test('users stay logged in and keep their passwords when the server restarts', async () => {
  const { id, token } = server.createUser({ phone, password: '' });
  // The same encrypted value is used to set the password and later to log in with it.
  const password = await server.encryptPassword('correct horse');
  await server.client(User, token).initPwd({ password });

  await server.restart();

  // This token was issued before the restart, so the call succeeds only if the session itself was
  // kept.
  await expect(server.client(User, token).getProfile({})).resolves.toMatchObject({ userId: id });
  await expect(server.client(Login).loginByPwd({ phone, password })).resolves.toMatchObject({ userId: id });
});

describe('the API', () => {
  const callAs = (token: string) => server.client(User, token).getProfile({});

  test('rejects a banned user’s calls with the reason of the ban', async () => {
    const { id, token } = server.createUser();
    const until = server.backend.now() + 5 * MINUTE;
    server.backend.bans.set(id, 'account', { reason: '发布广告', until });
    // The app identifies a ban by these words.
    const message = expect.stringMatching(/发布广告.*禁止使用/);
    await expect(callAs(token)).rejects.toMatchObject({ code: Code.Unknown, rawMessage: message });
    // The ban lasts 5 minutes, so 6 minutes later the same token must work again. A ban therefore
    // may not end the session.
    server.clockOffset += 6 * MINUTE;
    await expect(callAs(token)).resolves.toBeDefined();
  });

  test('rejects a user’s calls after a logout', async () => {
    const { token } = server.createUser();
    await server.client(User, token).logout({});
    await expect(callAs(token)).rejects.toEqual(errorWith(Code.Unauthenticated));
  });

  test('rejects a user’s calls after the account was deleted', async () => {
    const { token } = server.createUser();
    await server.client(User, token).deregister({ reason: 'x' });
    await expect(callAs(token)).rejects.toEqual(errorWith(Code.Unauthenticated));
  });
});

test('logging out doesn’t change the time when the user was last online', async () => {
  const { id, token } = server.createUser();
  await server.client(User, token).getProfile({});
  // Read before the clock moves. If the logout counted as activity, `at` would be an hour later
  // afterwards.
  const lastPresence = server.backend.users.presence(id);
  server.clockOffset += HOUR;
  await server.client(User, token).logout({});
  expect(server.backend.users.presence(id)).toEqual(lastPresence);
});

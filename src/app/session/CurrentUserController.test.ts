/*
 * Tests how the signed-in user's profile, membership and session fare through restarts, logouts
 * and late replies. The tests start a whole app with chosen preferences and cached replies; a
 * restart is a second app that gets stored tables of the first. Deferred replies and the fake
 * clock set the order in which answers arrive. The session tests check when `sessionScoped`
 * objects are created, ended and replaced.
 */
import type { ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/test/startTestApp';
import { createDeferred } from '../createDeferred';
import { sessionScoped } from './sessionScoped';
import { readTable, signedIn, startFakeClockAndOpenRoot } from './testSession';

beforeEach(startFakeClockAndOpenRoot);
afterEach(() => {
  vi.useRealTimers();
});

describe('the current user', () => {
  it('is logged in after a restart, with their profile and membership', async () => {
    const { currentUser } = (await startTestApp(signedIn)).services;
    expect(currentUser).toMatchObject({
      loggedIn: true,
      userId: 7,
      membership: { vipLevel: 1 },
    });
  });

  it('keeps the session and the user id after a restart, even if the profile has never loaded', async () => {
    const { services, tables } = await startTestApp();
    await services.currentUser.setUserId(7);
    await services.currentUser.setToken('token-7');
    const restarted = await startTestApp({
      preferences: await readTable(tables.protected),
      replies: await readTable(tables.api_cache),
    });
    const { currentUser } = restarted.services;
    expect(currentUser).toMatchObject({ token: 'token-7', userId: 7, loggedIn: false });
  });

  it('doesn’t count as logged in until the server has created their chat account', async () => {
    // This cached profile has a user id but no `imUid`, which is what keeps `loggedIn` false.
    const { services } = await startTestApp({ ...signedIn, replies: { profile: { userId: 7 } } });
    expect(services.currentUser.loggedIn).toBe(false);
  });

  it.each([
    ['was bought', { vipLevel: 2, valid: true }, 2],
    ['has ended', { vipLevel: 2, valid: false }, 0],
  ])('has the right VIP level after a membership %s', async (_, reply, vipLevel) => {
    const backEnd = (router: ConnectRouter) => router.service(Product, { getMemberInfo: () => reply });
    const { services, tables } = await startTestApp({ ...signedIn, backEnd });
    // The level starts at 1, so both expected results, 2 and 0, prove that the reply was applied.
    expect(services.currentUser.profile.vipLevel).toBe(1);
    await services.currentUser.refreshMemberInfo();
    expect(services.currentUser.profile.vipLevel).toBe(vipLevel);

    // The first app's cache replaces the replies of `signedIn`, so the new level must have been
    // written there to survive.
    const restarted = await startTestApp({ ...signedIn, replies: await readTable(tables.api_cache) });
    expect(restarted.services.currentUser.profile.vipLevel).toBe(vipLevel);
  });

  it('keeps the latest profile if the response to an earlier request arrives last', async () => {
    const replies = [createDeferred<object>(), createDeferred<object>()];
    // A call is counted before its implementation runs, so the first request gets `replies[0]` and
    // the second `replies[1]`.
    const getProfile = vi.fn(() => replies[getProfile.mock.calls.length - 1]!.promise);
    const backEnd = (router: ConnectRouter) => router.service(User, { getProfile });
    const { currentUser } = (await startTestApp({ ...signedIn, backEnd })).services;
    const earlier = currentUser.refreshCurrentUserIfSet();
    // The app requests the profile at most once in three seconds.
    await vi.advanceTimersByTimeAsync(3000);
    const later = currentUser.refreshCurrentUserIfSet();
    replies[1]!.resolve({ userId: 7, nickname: 'new name' });
    await later;
    replies[0]!.resolve({ userId: 7, nickname: 'old name' });
    await earlier;
    expect(currentUser.profile.nickname).toBe('new name');
  });

  it('stays logged out if the server’s profile response arrives after the logout', async () => {
    const reply = createDeferred<object>();
    const backEnd = (router: ConnectRouter) => {
      router.service(User, { getProfile: () => reply.promise });
    };
    const { currentUser } = (await startTestApp({ ...signedIn, backEnd })).services;
    const refreshed = currentUser.refreshCurrentUserIfSet();
    // Gives the request time to go out, so that the logout happens while its reply is pending.
    await vi.advanceTimersByTimeAsync(100);
    await currentUser.logout({ isAccountDeleted: true });
    // This reply has both a user id and an `imUid`, so accepting it would log the user in again.
    reply.resolve({ userId: 7, imUid: 'quon-7' });
    await refreshed;
    expect(currentUser).toMatchObject({ userId: 0, loggedIn: false });
  });
});

describe('a login session', () => {
  it('creates each session-scoped object only once', async () => {
    const { services } = await startTestApp(signedIn);
    const instanceOf = sessionScoped(() => ({}));
    const instance = instanceOf(services);
    // `toBe` compares identity. The factory makes equal empty objects, so `toEqual` would pass
    // even for two different ones.
    expect(instanceOf(services)).toBe(instance);
    await services.currentUser.logout({ isAccountDeleted: true });
    await services.currentUser.setToken('token-8');
    expect(instanceOf(services)).not.toBe(instance);
  });

  it('ends its objects at the logout, while they can still send requests with its token', async () => {
    const { services } = await startTestApp(signedIn);
    const { currentUser } = services;
    // Returns the token as it is at the moment of the call, so the test can check afterwards that
    // it was still set.
    const end = vi.fn(() => currentUser.token);
    // Calling the accessor creates the object and ties it to the current session; without that
    // there would be nothing to end.
    sessionScoped(() => ({ end }))(services);
    await currentUser.logout({ isAccountDeleted: true });
    expect(end).toHaveReturnedWith('token-7');
    expect(end).toHaveBeenCalledOnce();
  });

  it('ends when another user logs in, even without a logout', async () => {
    const { currentUser } = (await startTestApp(signedIn)).services;
    // Kept from before the login, since `currentUser.session` is a different object afterwards.
    const { session } = currentUser;
    await currentUser.setUserId(8);
    await currentUser.setToken('token-8');
    // The first user's `imUid` and VIP level 1 must not carry over to user 8.
    expect(currentUser).toMatchObject({ userId: 8, profile: { imUid: '' }, membership: { vipLevel: 0 } });
    expect(currentUser.session).not.toBe(session);
    expect(session.signal.aborted).toBe(true);
  });
});

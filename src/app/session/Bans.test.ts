/*
 * Tests which bans apply, given a cached list and the server's answer, through `checkImBan`,
 * `getBanInfo` and `findActive`. `openApp` seeds the cache and supplies that answer; the fake
 * clock then decides how old a reply is and whether a ban's end time has passed.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { User, UserBanType } from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/test/startTestApp';

const ban = { banType: UserBanType.BAN_IM, isBan: true };

let testCount = 0;
beforeEach(() => {
  // `Bans` measures freshness with `performance.now()` and end times with `Date`, so both must
  // follow the fake clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance', 'Date'] });
  testCount++;
});
afterEach(() => {
  vi.useRealTimers();
});

/** Starts the app with these bans in its cache. */
async function openApp(cached: object[], getBanInfoList: () => object | Promise<object>) {
  const { services } = await startTestApp({
    // Each test needs its own session, because calls of the same session are throttled.
    preferences: { token: `token-${testCount}` },
    replies: { profile: { userId: 7, imUid: 'quon-7' }, '7_ban_info': { list: cached } },
    backEnd: (router) => router.service(User, { getBanInfoList }),
  });
  return services;
}

it('a user without cached bans can chat without waiting for the server’s list of bans', async () => {
  // This request never settles, so the check can finish only if it doesn't wait for the reply.
  const { bans } = await openApp([], () => new Promise(() => {}));
  expect((await bans.checkImBan()).isBan).toBe(false);
});

it('a banned user can chat again as soon as the server has lifted the ban', async () => {
  let list = [ban];
  const { bans } = await openApp([ban], () => ({ list }));
  expect((await bans.checkImBan()).isBan).toBe(true);
  list = [];
  // A reply is fresh for less than 3000 ms, so from exactly this point an active ban is fetched
  // again.
  vi.advanceTimersByTime(3000);
  expect((await bans.checkImBan()).isBan).toBe(false);
});

it.each([
  ['ignores a ban that has expired', '2026-01-01 12:00', false],
  ['still applies a ban that hasn’t expired', '2099-01-01 12:00', true],
])('a phone without a network %s', async (_, endTime, isActive) => {
  // Puts the present between the two end times, 2026 and 2099.
  vi.setSystemTime(new Date(2027, 0, 1));
  const { bans } = await openApp([{ ...ban, endTime }], () => {
    throw new ConnectError('no network', Code.Unavailable);
  });
  expect((await bans.checkImBan()).isBan).toBe(isActive);
  vi.advanceTimersByTime(3000);
  expect((await bans.findActive()) !== undefined).toBe(isActive);
});

it('the next user’s bans are loaded even if the previous user’s request is still running', async () => {
  const getBanInfoList = vi.fn((): object | Promise<object> => ({ list: [ban] }));
  // The first request stays open for good; the logout makes `Bans` forget that run, so the next
  // user's check can send its own.
  getBanInfoList.mockReturnValueOnce(new Promise(() => {}));
  const { bans, currentUser } = await openApp([], getBanInfoList);
  void bans.refresh();
  await currentUser.logout();
  await currentUser.setToken('next-user');
  expect((await bans.getBanInfo(UserBanType.BAN_IM)).isBan).toBe(true);
});

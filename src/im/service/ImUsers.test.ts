/*
 * Runs `ImUsers` against a fake back end and a fake clock, to check batching, caching, retries and
 * logout. `start` builds the app once, and the sessions it creates share that app's cache, which
 * is how a restart is simulated. The back end records the uids of a request and then holds it open
 * until the test calls `reply`. A test therefore starts a load without awaiting it, calls `reply`,
 * and awaits the load afterwards; awaiting an uncached load first would hang.
 */
import type { ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { People } from '@/people/People';
import { startTestApp } from '@/test/startTestApp';
import { ImUsers } from './ImUsers';

beforeEach(() => {
  // Fakes just the two functions that control the batch delay. Other timing functions, such as
  // `setInterval`, stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

async function start() {
  const requests: string[][] = [];
  const pendingReplies: ((reply: 'success' | 'error') => void)[] = [];
  const backEnd = (router: ConnectRouter) =>
    router.service(User, {
      async getMetaByImUids({ imUids }) {
        requests.push(imUids);
        // Holds the request open until `reply` calls the stored resolver, so that tests can act
        // while it is under way.
        const reply = await new Promise((resolve) => pendingReplies.push(resolve));
        if (reply === 'error') throw new Error('Down');
        // 'nobody' is left out of the map rather than causing an error, as a user the server
        // doesn't know.
        const known = imUids.filter((uid) => uid !== 'nobody');
        const profileOf = (uid: string) => ({
          nickname: `name of ${uid}`,
          vipLevel: uid.endsWith('member') ? 2 : 0,
          showVip: uid !== 'hidden member',
        });
        return { userMetaMap: Object.fromEntries(known.map((uid) => [uid, profileOf(uid)])) };
      },
    });
  const { services } = await startTestApp({ backEnd, preferences: { token: 'token-7' } });
  const channels = { saveChannels: async () => [] };
  // A second call acts like a restart: `people` starts empty, but the cache still has what the
  // earlier session saved.
  const startSession = () => {
    const people = new People({ userId: 7 });
    const session = new AbortController();
    const { cache, reportError } = services;
    const users = new ImUsers({
      people,
      cache,
      channels,
      reportError,
      untilOnline: async () => true,
      signal: session.signal,
    });
    // `end` releases callers waiting for the next batch, and the aborted signal makes `fetch` drop
    // replies that arrive later.
    const logOut = () => {
      users.end();
      session.abort();
    };
    const nameOf = (uid: string) => people.getByImUid(uid).nickname;
    const membershipOf = (uid: string) => {
      const { isMember, vipLevel } = people.getByImUid(uid);
      return { isMember, vipLevel };
    };
    return Object.assign(users, { logOut, nameOf, membershipOf });
  };
  /** Answers all requests. */
  const reply = async (result: 'success' | 'error' = 'success') => {
    await vi.waitFor(() => expect(pendingReplies).not.toEqual([]));
    // `splice(0)` also empties the list, so the next `reply` waits for a new request instead of
    // resolving old ones again.
    for (const resolve of pendingReplies.splice(0)) resolve(result);
  };
  const readCached = (uid: string) => services.cache.readImUser(uid);
  return { requests, reply, startSession, users: startSession(), readCached };
}

/** Restarts the app after the profiles of these users were loaded. */
async function restartWithCached(uids: string[]) {
  const { requests, reply, startSession, users } = await start();
  const load = users.load(uids);
  await reply();
  await load;
  // Empties the array in place, because the back end keeps pushing to this same array. Tests then
  // see only the requests after the restart.
  requests.length = 0;
  return { requests, reply, users: startSession() };
}

it('the profiles of all users in a list are loaded with one request', async () => {
  const { requests, reply, users } = await start();
  const loads = [users.loadSoon(['a', 'b'])];
  await vi.advanceTimersByTimeAsync(900);
  // Restarts the 1000 ms delay. After another 900 ms, 1800 ms have passed since the first call,
  // but nothing is sent until 100 ms later. The set in the batch drops the second 'b'.
  loads.push(users.loadSoon(['b', 'c', '']));
  await vi.advanceTimersByTimeAsync(900);
  expect(requests).toEqual([]);
  await vi.advanceTimersByTimeAsync(100);
  await reply();
  await Promise.all(loads);
  expect(requests).toEqual([['a', 'b', 'c']]);
  expect(users.nameOf('c')).toBe('name of c');
});

it('user profiles are shown from the cache after a restart, then updated with one request', async () => {
  const { requests, reply, users } = await restartWithCached(['a', 'b']);
  // Resolves without a `reply`, because cached people are only queued for a refresh.
  await users.load(['a', 'b']);
  expect(users.nameOf('a')).toBe('name of a');
  await vi.advanceTimersByTimeAsync(1000);
  await reply();
  // Both uids are already marked as requested, so the batch stays empty and its timer sends
  // nothing.
  await users.load(['b', 'a']);
  await vi.advanceTimersByTimeAsync(1000);
  expect(requests).toEqual([['a', 'b']]);
});

it('after a restart, only the cached user profiles on the screen are requested again', async () => {
  const { requests, reply, users } = await restartWithCached(['a', 'b']);
  expect(await users.restore(['a', 'b'])).toEqual([]);
  expect(users.nameOf('b')).toBe('name of b');
  // Queues 'a' at once. Restoring 'b' from the cache doesn't queue it, so it is missing from both
  // requests.
  users.watch(() => ['a']);
  await vi.advanceTimersByTimeAsync(1000);
  await reply();
  // Clears the observable set that `watch` reads, which makes it queue 'a' again.
  users.refresh();
  await vi.advanceTimersByTimeAsync(1000);
  await reply();
  expect(requests).toEqual([['a'], ['a']]);
});

it('users who hide their membership still count as members after a restart', async () => {
  const uids = ['hidden member', 'member', 'b'];
  const { users } = await restartWithCached(uids);
  await users.load(uids);
  expect(uids.map(users.membershipOf)).toEqual([
    { isMember: true, vipLevel: 0 },
    { isMember: true, vipLevel: 2 },
    { isMember: false, vipLevel: 0 },
  ]);
});

it('thousands of user profiles are loaded in batches of up to 1000', async () => {
  const { requests, reply, users } = await start();
  const uids = Array.from({ length: 2100 }, (_, index) => `n${index}`);
  const load = users.load(uids);
  // `reply` answers only requests that are already pending, so all of them must arrive first: 2100
  // uids in batches of 500 make four full requests and one of 100.
  await vi.waitFor(() => expect(requests.flat()).toEqual(uids));
  await reply();
  await load;
  expect(Math.max(...requests.map(({ length }) => length))).toBeLessThanOrEqual(1000);
  expect(uids.map(users.nameOf)).toEqual(uids.map((uid) => `name of ${uid}`));
});

it('`load` immediately loads the profiles that `loadSoon` has queued', async () => {
  const { reply, users } = await start();
  void users.loadSoon(['a']);
  const load = users.load(['b']);
  await reply();
  await load;
  expect(users.nameOf('a')).toBe('name of a');
  expect(users.nameOf('b')).toBe('name of b');
});

it('`load` resolves even if the server doesn’t know the user', async () => {
  const { reply, users } = await start();
  const load = users.load(['nobody']);
  await reply();
  await load;
  expect(users.nameOf('nobody')).toBe('');
});

it('user profiles are requested again automatically after a failed request', async () => {
  const { reply, users } = await start();
  const load = users.load(['a']);
  await reply('error');
  await load;
  expect(users.nameOf('a')).toBe('');
  // Lets the backoff elapse. The failed load has already resolved, so the retry runs without a
  // caller waiting for it.
  await vi.advanceTimersByTimeAsync(3000);
  await reply();
  await vi.waitFor(() => expect(users.nameOf('a')).toBe('name of a'));
});

it('a user profile that arrives after the logout isn’t cached', async () => {
  const { requests, reply, users, readCached } = await start();
  const load = users.load(['a']);
  // The request must be under way before the logout, or the test wouldn't cover a late reply.
  await vi.waitFor(() => expect(requests).toHaveLength(1));
  users.logOut();
  await reply();
  await load;
  expect(await readCached('a')).toBeUndefined();
});

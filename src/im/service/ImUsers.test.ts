import type { ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import type { ChannelManager } from '@/im/client/messages/ChannelManager';
import { People } from '@/people/People';
import { startTestApp } from '@/start/startTestApp';
import { ImUsers } from './ImUsers';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

async function start() {
  const requests: string[][] = [];
  const answers: ((isRefused: boolean) => void)[] = [];
  const backEnd = (router: ConnectRouter) =>
    router.service(User, {
      async getMetaByImUids({ imUids }) {
        requests.push(imUids);
        if (await new Promise<boolean>((resolve) => answers.push(resolve))) throw new Error('Down');
        const known = imUids.filter((uid) => uid !== 'nobody');
        return { userMetaMap: Object.fromEntries(known.map((uid) => [uid, { nickname: `name of ${uid}` }])) };
      },
    });
  const { services } = await startTestApp({ backEnd, preferences: { token: 'token-7' } });
  const channels = { saveChannels: async () => [] } as unknown as ChannelManager;
  const make = () => {
    const people = new People({ userId: 7 });
    const leaving = new AbortController();
    const online = async () => true;
    const { cache, reportError } = services;
    const users = new ImUsers(people, cache, channels, reportError, online, leaving.signal);
    const leave = () => {
      users.end();
      leaving.abort();
    };
    return Object.assign(users, { leave, nameOf: (uid: string) => people.getByImUid(uid).nickname });
  };
  const answer = async (isRefused = false) => {
    await vi.waitFor(() => expect(answers).not.toEqual([]));
    for (const resolve of answers.splice(0)) resolve(isRefused);
  };
  return { requests, answer, make, users: make(), cached: (uid: string) => services.cache.readImUser(uid) };
}

it('many rows that ask for people cost one request, and one more at the next start, which waits for none', async () => {
  const { requests, answer, make, users } = await start();
  const loads = [users.loadSoon(['a', 'b'])];
  await vi.advanceTimersByTimeAsync(900);
  loads.push(users.loadSoon(['b', 'c', '']));
  await vi.advanceTimersByTimeAsync(900);
  expect(requests).toEqual([]);
  await vi.advanceTimersByTimeAsync(100);
  await answer();
  await Promise.all(loads);
  expect(requests).toEqual([['a', 'b', 'c']]);
  expect(users.nameOf('c')).toBe('name of c');

  const later = make();
  await later.load(['a', 'c']);
  expect(later.nameOf('a')).toBe('name of a');
  await answer();
  await later.load(['c', 'a']);
  expect(requests.slice(1)).toEqual([['a', 'c']]);
});

it('somebody who writes with thousands of people learns all their names, some hundred at a time', async () => {
  const { requests, answer, users } = await start();
  const uids = Array.from({ length: 2100 }, (_, index) => `n${index}`);
  const load = users.load(uids);
  await vi.waitFor(() => expect(requests.flat()).toEqual(uids));
  await answer();
  await load;
  expect(Math.max(...requests.map(({ length }) => length))).toBeLessThanOrEqual(1000);
  expect(uids.map(users.nameOf)).toEqual(uids.map((uid) => `name of ${uid}`));
});

it('one who is needed now waits for nobody, and is an empty record when nobody knows him', async () => {
  const { answer, users } = await start();
  void users.loadSoon(['a']);
  const nobody = users.load(['nobody']);
  await answer();
  await nobody;
  expect(users.nameOf('nobody')).toBe('');
  expect(users.nameOf('a')).toBe('name of a');
});

it('those whom a failing server did not tell come once it answers', async () => {
  const { answer, users } = await start();
  const load = users.load(['a']);
  await answer(true);
  await load;
  expect(users.nameOf('a')).toBe('');
  await vi.advanceTimersByTimeAsync(3000);
  await answer();
  await vi.waitFor(() => expect(users.nameOf('a')).toBe('name of a'));
});

it('an answer that comes after the logout leaves nothing on the phone', async () => {
  const { requests, answer, users, cached } = await start();
  const load = users.load(['a']);
  await vi.waitFor(() => expect(requests).toHaveLength(1));
  users.leave();
  await answer();
  await load;
  expect(await cached('a')).toBeUndefined();
});

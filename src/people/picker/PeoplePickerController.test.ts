import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Blacklist, Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/start/startTestApp';
import { PeoplePickerController } from './PeoplePickerController';
import { RecentPeople } from './RecentPeople';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

const user = (userId: number) => ({ userId, imUid: `quon-${userId}`, nickname: `user ${userId}` });

/**
 * Opens a picker whose server suggests the users 1 to 3, then 3 and 4. A search for "nobody" finds no one, any other
 * finds the users 9 and 10.
 */
async function openPicker(replies: Record<string, unknown> = {}, { answers = true, fails = '' } = {}) {
  const requests: string[] = [];
  const app = await startTestApp({
    replies,
    preferences: { token: 'token-7' },
    backEnd: (router) => {
      router.service(Blacklist, {
        getList: ({ last }) => (last ? { list: [{ userId: 6 }] } : { list: [{ userId: 11 }], last: 7 }),
      });
      router.service(User, {
        getMetaByImUids: () => ({
          userMetaMap: {
            'quon-5': { userId: 5, nickname: '新名字' },
            'quon-9': { userId: 9, remark: '老九' },
          },
        }),
      });
      router.service(Relation, {
        getMentionList({ keyword, page }) {
          requests.push(`${keyword}:${page}`);
          if (keyword && keyword === fails) throw new ConnectError('busy', Code.Unavailable);
          if (!answers) return new Promise(() => {});
          if (keyword === 'nobody') return {};
          if (keyword) return { users: [[9], [10], []][page - 1]!.map(user) };
          return { users: [[1, 2, 3], [3, 4], []][page - 1]!.map(user) };
        },
      });
    },
  });
  const open = () => {
    const recent = new RecentPeople(app.services, 'at_users_nearly');
    const picker = new PeoplePickerController(app.services, recent);
    picker.ready();
    return { picker, recent };
  };
  const { picker, recent } = open();
  await vi.waitFor(() => expect(picker.suggestions.loaded).toBe(true));
  return { requests, open, picker, recent, cache: app.services.cache };
}
const ids = (picker: PeoplePickerController) => picker.users.map(({ userId }) => userId);

it('lists recent people first, then the other suggested people page by page', async () => {
  const { requests, picker } = await openPicker({ at_users_nearly: [user(8), user(2)] });
  expect(ids(picker)).toEqual([8, 2, 1, 3]);
  await picker.suggestions.loadMore();
  expect(ids(picker)).toEqual([8, 2, 1, 3, 4]);
  await picker.suggestions.loadMore();
  await picker.suggestions.loadMore();
  expect(requests).toEqual([':1', ':2', ':3']);
});

it('moves a picked person to the top of the recent people', async () => {
  const { open, picker, recent } = await openPicker({ at_users_nearly: [user(8), user(2)] });
  await recent.add(picker.users[1]!);
  const { picker: next } = open();
  await vi.waitFor(() => expect(ids(next).slice(0, 2)).toEqual([2, 8]));
});

it('shows recent people with their current names, and hides those whom the user has blocked', async () => {
  const old = { userId: 5, imUid: 'quon-5', nickname: '旧名字' };
  const { recent } = await openPicker({ at_users_nearly: [user(6), old] });
  await vi.waitFor(() => expect(recent.users.map(({ nickname }) => nickname)).toEqual(['新名字']));
});

it('searches one second after the last key press, and does not cache the results', async () => {
  const { requests, picker, cache } = await openPicker();
  picker.search('a');
  await vi.advanceTimersByTimeAsync(900);
  picker.search('');
  await vi.advanceTimersByTimeAsync(2000);
  picker.search('ab');
  await vi.advanceTimersByTimeAsync(900);
  picker.search('abc ');
  expect(ids(picker)).toEqual([]);
  await vi.advanceTimersByTimeAsync(1000);
  await vi.waitFor(() => expect(ids(picker)).toEqual([9]));
  await picker.list.loadMore!();
  expect(ids(picker)).toEqual([9, 10]);
  expect(requests).toEqual([':1', 'abc:1', 'abc:2']);
  expect((await cache.readMap('at_users_list'))?.users).toHaveLength(3);

  picker.search('');
  expect(ids(picker)).toEqual([1, 2, 3]);
});

it('shows the user’s own alias for a person in the search results', async () => {
  const { picker } = await openPicker();
  picker.search('老九');
  await vi.advanceTimersByTimeAsync(1000);
  await vi.waitFor(() => expect(picker.users.map(({ alias }) => alias)).toEqual(['老九']));
});

it('reports "no results" only after the current query has been searched', async () => {
  const { picker } = await openPicker();
  picker.search('nobody');
  expect(picker.hasNoResults).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  await vi.waitFor(() => expect(picker.hasNoResults).toBe(true));
  picker.search('nobod');
  expect(picker.hasNoResults).toBe(false);
});

it('offers to retry a failed search', async () => {
  const { picker } = await openPicker({}, { fails: 'a' });
  picker.search('a');
  await vi.advanceTimersByTimeAsync(1000);
  const hasFailed = () => expect(picker.list).toMatchObject({ loaded: false, failed: true });
  await vi.waitFor(hasFailed);
  void picker.list.refresh!();
  expect(picker.list.failed).toBe(false);
  await vi.waitFor(hasFailed);
  picker.search('b');
  expect(picker.list.failed).toBe(false);
});

it('shows cached suggestions until the server answers, and ignores damaged stored data', async () => {
  const memory = { at_users_nearly: [{ userId: 'x' }], at_users_list: { users: [user(5)] } };
  const { picker } = await openPicker(memory, { answers: false });
  expect(ids(picker)).toEqual([5]);
});

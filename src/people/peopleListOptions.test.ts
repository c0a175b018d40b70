import { expect, it } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { People } from './People';
import { peopleListOptions } from './peopleListOptions';

it('removes a blocked person from all open lists, and shows them again after an unblock', async () => {
  const people = new People(fakeApi(() => {}).session);
  const reply = { list: [3, 4].map((userId) => ({ userId, nickname: `user ${userId}` })) };
  const load = async () => reply;
  const recordList = new PagedList(peopleListOptions(people, load, ({ list }) => ({ items: list })));
  const idList = new PagedList(
    peopleListOptions(people, load, ({ list }) => ({ items: list.map(({ userId }) => userId) })),
  );
  await Promise.all([recordList.refresh(), idList.refresh()]);
  expect(people.get(4).nickname).toBe('user 4');
  people.patch({ userId: 3, isBlocking: true });
  expect([recordList.items, idList.items]).toEqual([[reply.list[1]], [4]]);
  people.patch({ userId: 3, isBlocking: false });
  expect(idList.items).toEqual([3, 4]);
});

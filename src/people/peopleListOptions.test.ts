import { expect, it } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { People } from './People';
import { peopleListOptions } from './peopleListOptions';

it('whoever is blocked leaves every list that is open, and comes back when he is let go', async () => {
  const people = new People(fakeApi(() => {}).session);
  const reply = { list: [3, 4].map((userId) => ({ userId, nickname: `user ${userId}` })) };
  const ask = async () => reply;
  const found = new PagedList(peopleListOptions(people, ask, ({ list }) => ({ items: list })));
  const around = new PagedList(
    peopleListOptions(people, ask, ({ list }) => ({ items: list.map(({ userId }) => userId) })),
  );
  await Promise.all([found.refresh(), around.refresh()]);
  expect(people.get(4).nickname).toBe('user 4');
  people.patch({ userId: 3, isBlocking: true });
  expect([found.items, around.items]).toEqual([[reply.list[1]], [4]]);
  people.patch({ userId: 3, isBlocking: false });
  expect(around.items).toEqual([3, 4]);
});

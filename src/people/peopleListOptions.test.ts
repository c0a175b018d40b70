/*
 * Checks that a `PagedList` with `peopleListOptions` follows the `People` store: loading fills the
 * store, and blocking somebody there removes them from the list. Each test gets its own store and
 * a loader that returns Ann and Ben without a request.
 */
import { describe, expect, it } from 'vitest';
import { fakeApi } from '@/api/client/fakeApi';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { People } from './People';
import { peopleListOptions } from './peopleListOptions';

const ann = { userId: 3, nickname: 'Ann' };
const ben = { userId: 4, nickname: 'Ben' };

describe('a list of people', () => {
  const start = () => ({
    people: new People(fakeApi(() => {}).session),
    load: async () => ({ list: [ann, ben] }),
  });

  it('hides a blocked person until the user unblocks them', async () => {
    const { people, load } = start();
    const list = new PagedList(peopleListOptions(people, load, (reply) => ({ items: reply.list })));
    await list.refresh();
    // The list isn't loaded again from here on, so it has to react to the store. Ann must also
    // return to her old place, before Ben.
    people.patch({ userId: ann.userId, isBlocking: true });
    expect(list.items).toEqual([ben]);
    people.patch({ userId: ann.userId, isBlocking: false });
    expect(list.items).toEqual([ann, ben]);
  });

  it('saves the loaded nicknames in the shared `People` store', async () => {
    const { people, load } = start();
    // The items are bare ids here, so the nickname can only come from the store, and hiding has to
    // work without person objects.
    const readIds = (reply: { list: (typeof ann)[] }) => ({ items: reply.list.map(({ userId }) => userId) });
    const list = new PagedList(peopleListOptions(people, load, readIds));
    await list.refresh();
    expect(people.get(ben.userId).nickname).toBe('Ben');
    people.patch({ userId: ann.userId, isBlocking: true });
    expect(list.items).toEqual([ben.userId]);
  });
});

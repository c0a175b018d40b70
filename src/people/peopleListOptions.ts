import type { Page } from '@/ui_kit/lists/PageFetcher';
import { pagedListOptions } from '@/ui_kit/lists/pagedListOptions';
import type { People } from './People';
import type { PersonReply } from './Person';

/**
 * Creates the options for a `PagedList` of people. Stores the people from each reply, and hides blocked
 * people and unavailable accounts. Example:
 *
 * `new PagedList({ ...peopleListOptions(people, (last = 0) => SnsLike.getLikedList(last), readPage), key })`
 */
export function peopleListOptions<
  Reply extends { readonly list: readonly PersonReply[] } | { readonly users: readonly PersonReply[] },
  Item extends number | { readonly userId: number },
  Cursor = number,
>(
  people: People,
  request: (cursor: Cursor | undefined) => Promise<Reply | undefined>,
  read: (reply: Reply, cursor: Cursor | undefined, requestedAt: number) => Page<Item, Cursor>,
) {
  return {
    ...pagedListOptions((cursor: Cursor | undefined) => people.mergeReply(request(cursor), peopleIn), read),
    select: (items: readonly Item[]) =>
      items.filter((item) => !people.isHidden(typeof item === 'number' ? item : item.userId)),
  };
}

const peopleIn = (reply: { list: readonly PersonReply[] } | { users: readonly PersonReply[] }) =>
  'list' in reply ? reply.list : reply.users;

/*
 * Pages through new followers with the `last` value of each reply as the cursor for the next
 * request, and keeps them in a `NoticeList` keyed by user ID.
 */
import { SnsRelation } from '@/api/client/sns';
import type { NewUserFollow } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { removeDeletedAccounts } from '@/people/removeDeletedAccounts';
import { NoticeList } from './NoticeList';

export function newFans(services: Services): NoticeList<NewUserFollow> {
  const people = peopleOf(services);
  // The first request uses cursor 0. A `last` of 0 becomes `undefined`, which ends the list.
  const pages = peopleListOptions(
    people,
    (last = 0) => SnsRelation.getNewFollower(last),
    (reply) => ({
      items: removeDeletedAccounts(reply, (userId) => people.removeFollower(userId)),
      nextCursor: reply.last || undefined,
    }),
  );
  return new NoticeList(services, 'pushFollow', { ...pages, key: ({ userId }) => userId });
}

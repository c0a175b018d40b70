import { SnsRelation } from '@/api/client/sns';
import type { NewUserFollow } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { filterDeletedAccounts } from '@/people/filterDeletedAccounts';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { NoticeList } from './NoticeList';

export function newFans(services: Services): NoticeList<NewUserFollow> {
  const people = peopleOf(services);
  const pages = peopleListOptions(
    people,
    (last = 0) => SnsRelation.getNewFollower(last),
    (reply) => ({
      items: filterDeletedAccounts(reply, (userId) => people.removeFollower(userId)),
      nextCursor: reply.last || undefined,
    }),
  );
  return new NoticeList(services, 'pushFollow', { ...pages, key: ({ userId }) => userId });
}

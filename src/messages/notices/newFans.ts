import { SnsRelation } from '@/api/client/sns';
import type { NewUserFollow } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { peopleOf } from '@/people/People';
import { peoplePages } from '@/people/peoplePages';
import { withoutEnded } from '@/people/withoutEnded';
import { NoticeList } from './NoticeList';

export function newFans(services: Services): NoticeList<NewUserFollow> {
  const people = peopleOf(services);
  const pages = peoplePages(
    people,
    (last = 0) => SnsRelation.getNewFollower(last),
    (reply) => ({
      items: withoutEnded(reply, (userId) => people.removeFollower(userId)),
      next: reply.last || undefined,
    }),
  );
  return new NoticeList(services, 'pushFollow', { ...pages, key: ({ userId }) => userId });
}

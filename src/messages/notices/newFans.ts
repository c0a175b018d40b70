import { wasKept } from '@/api/client/callApi';
import { SnsRelation } from '@/api/client/sns';
import type { GetNewFollowerReply, NewUserFollow } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { systemAccounts } from '@/im/client/systemAccounts';
import { peopleOf } from '@/people/People';
import { pagesOf } from '@/ui_kit/lists/PagedList';
import { NoticeList } from './NoticeList';

/** Those whose accounts have ended don't show, and cease to be fans. */
export function newFans(services: Services): NoticeList<NewUserFollow> {
  const people = peopleOf(services);
  const takeValid = (reply: GetNewFollowerReply) => {
    const ended = reply.list.filter(({ isInvalid }) => isInvalid);
    if (!wasKept(reply)) for (const { userId } of ended) void SnsRelation.unfollowReverse(userId);
    return reply.list.filter(({ isInvalid }) => !isInvalid);
  };
  const pages = pagesOf(
    (last = 0) => people.learnAll(SnsRelation.getNewFollower(last), ({ list }) => list),
    (reply) => ({ items: takeValid(reply), next: reply.last || undefined }),
  );
  const kind = { channelId: systemAccounts.followers, wantedBy: 'pushFollow' } as const;
  return new NoticeList(services, kind, { ...pages, key: ({ userId }) => userId });
}

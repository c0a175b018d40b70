import { SnsVisit } from '@/api/client/sns';
import type { SdVisit } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import { imOf } from '@/im/service/imOf';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { peopleOf } from '../People';

/**
 * Who has looked at the user's page, the newest first. Others than members get the first page only. Once it is there
 * the user has seen them, on whichever page he looks, unless he has left that.
 */
export function visitorList(services: Services, signal: AbortSignal): PagedList<SdVisit> {
  const pages = peopleListOptions(
    peopleOf(services),
    (last = 0) => SnsVisit.getVisitorList(last),
    ({ list, last }, cursor, requestedAt) => {
      const next = last || undefined;
      // Whom the last visit showed is no news.
      if (requestedAt === FROM_CACHE)
        return { items: list.map((visit) => ({ ...visit, isUnread: false })), nextCursor: next };
      if (!cursor && !signal.aborted) imOf(services).visits.set(0);
      return { items: list, nextCursor: next };
    },
  );
  return new PagedList({ ...pages, key: visitKey });
}

/** Those who came incognito have neither name nor face: each visit has an address of its own for the neutral one. */
export const visitKey = ({ userId, avatar, lastVisitTime }: SdVisit) =>
  userId || `${avatar} ${lastVisitTime}`;

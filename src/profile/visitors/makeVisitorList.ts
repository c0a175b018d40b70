import { SnsVisit } from '@/api/client/sns';
import type { SdVisit } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import { imOf } from '@/im/service/imOf';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList } from '@/ui_kit/lists/PagedList';

/**
 * Creates the list of people who have visited the user's page, most recent first. Loading the first page
 * clears the badge that counts new visitors, unless `signal` was aborted. `onRefresh` is called whenever the
 * list requests its first page.
 */
export function makeVisitorList(
  services: Services,
  signal: AbortSignal,
  onRefresh = () => {},
): PagedList<SdVisit> {
  const pages = peopleListOptions(
    peopleOf(services),
    (last = 0) => SnsVisit.getVisitorList(last),
    ({ list, last }, cursor, requestedAt) => {
      const next = last || undefined;
      // Marks cached visitors as read, because the user has already seen them.
      if (requestedAt === FROM_CACHE)
        return { items: list.map((visit) => ({ ...visit, isUnread: false })), nextCursor: next };
      if (!cursor && !signal.aborted) imOf(services).visits.set(0);
      return { items: list, nextCursor: next };
    },
  );
  return new PagedList({
    ...pages,
    load(cursor) {
      if (cursor === undefined) onRefresh();
      return pages.load(cursor);
    },
    key: visitKey,
  });
}

/**
 * Returns a key that is unique in the list of visitors. Incognito visitors have no user id, but the server
 * gives each of them a default avatar with a unique URL.
 */
export const visitKey = ({ userId, avatar, lastVisitTime }: SdVisit) =>
  userId || `${avatar} ${lastVisitTime}`;

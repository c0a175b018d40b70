import { SnsVisit } from '@/api/client/sns';
import type { SdVisit } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { PagedList, pagesOf } from '@/ui_kit/lists/PagedList';
import { peopleOf } from '../People';

/** Who has looked at the user's page, the newest first. Others than members get the first page only. */
export function visitorList(services: Services): PagedList<SdVisit> {
  const people = peopleOf(services);
  const pages = pagesOf(
    (last = 0) =>
      people.learnAll(SnsVisit.getVisitorList(last), ({ list }) =>
        list.filter((visit) => !visit.stealthMode),
      ),
    ({ list, last }) => ({ items: list, next: (services.currentUser.isVip && last) || undefined }),
  );
  return new PagedList({ ...pages, key: visitKey });
}

/** Those who came incognito have neither name nor face: each visit has an address of its own for the neutral one. */
export const visitKey = ({ userId, avatar, lastVisitTime }: SdVisit) =>
  userId || `${avatar} ${lastVisitTime}`;

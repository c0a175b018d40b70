import { isUnderReview, Search } from '@/api/client/search';
import { QueryNearbyUserReplySchema, type UserInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import { KEPT } from '@/people/moments';
import type { NearbyPerson } from '@/people/nearby/NearbyPeople';
import { peopleOf } from '@/people/People';
import { PagedList } from '@/ui_kit/lists/PagedList';
import type { NearbyFilter } from '../NearbyFilter';

/** The people around the user, as the filter has them, the nearest first. */
export function makeNearbyList(services: Services, filter: NearbyFilter) {
  const { cache, location } = services;
  const people = peopleOf(services);
  const shown = (list: UserInfo[]) => list.filter((user) => !isUnderReview(user));
  return new PagedList<NearbyPerson, number>({
    async load(page = 1) {
      const { latitude: lat, longitude: lng } = location.position ?? {};
      const request = Search.queryNearbyUser({ page, lat, lng, ...filter.criteria });
      const reply = await people.learnAll(request, ({ list }) => list);
      if (!reply) return undefined;
      return { items: shown(reply.list), next: reply.list.length > 0 ? page + 1 : undefined };
    },
    async cached() {
      const kept = await cache.readMessage('nearby_list', QueryNearbyUserReplySchema);
      for (const user of kept?.list ?? []) people.learn(user, KEPT);
      return kept && shown(kept.list);
    },
    key: ({ userId }) => userId,
  });
}

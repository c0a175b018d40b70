import { isUnderReview, Search } from '@/api/client/search';
import { QueryNearbyUserReplySchema, type UserInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import { PagedList } from '@/ui_kit/lists/PagedList';
import type { NearbyFilter } from '../NearbyFilter';

/** The people around the user, as the filter has them, the nearest first. */
export function makeNearbyList({ cache, location }: Services, filter: NearbyFilter) {
  const shown = (list: UserInfo[]) => list.filter((user) => !isUnderReview(user));
  return new PagedList<UserInfo, number>({
    async load(page = 1) {
      const { latitude: lat, longitude: lng } = location.position ?? {};
      const reply = await Search.queryNearbyUser({ page, lat, lng, ...filter.criteria });
      if (!reply) return undefined;
      return { items: shown(reply.list), next: reply.list.length > 0 ? page + 1 : undefined };
    },
    async cached() {
      const kept = await cache.readMessage('nearby_list', QueryNearbyUserReplySchema);
      return kept && shown(kept.list);
    },
    key: ({ userId }) => userId,
  });
}

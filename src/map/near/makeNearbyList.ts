import { isUnderReview, Search } from '@/api/client/search';
import type { UserInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import type { NearbyPerson } from '@/people/nearby/NearbyPeople';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList } from '@/ui_kit/lists/PagedList';
import type { NearbyFilter } from '../NearbyFilter';

/** The people around the user, as the filter has them, the nearest first. */
export function makeNearbyList(services: Services, filter: NearbyFilter) {
  const shown = (list: UserInfo[]): NearbyPerson[] =>
    list.filter((user) => !isUnderReview(user)).map(({ userId, shadowNumber }) => ({ userId, shadowNumber }));
  return new PagedList<NearbyPerson, number>({
    ...peopleListOptions(
      peopleOf(services),
      (page = 1) => {
        const { latitude: lat, longitude: lng } = services.location.position ?? {};
        return Search.queryNearbyUser({ page, lat, lng, ...filter.criteria });
      },
      ({ list }, page = 1) => ({ items: shown(list), nextCursor: list.length > 0 ? page + 1 : undefined }),
    ),
    key: ({ userId }) => userId,
  });
}

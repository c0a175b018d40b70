/*
 * Builds the paged list that requests nearby users page by page, with the current position and
 * filter.
 */
import { Search } from '@/api/client/search';
import { isUnderReview } from '@/app/addresses';
import type { Services } from '@/app/services';
import { type NearbyPerson, toNearbyPerson } from '@/people/nearby/NearbyPerson';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList } from '@/ui_kit/lists/PagedList';
import type { NearbyFilter } from '../NearbyFilter';

/** The people around the user who match the filter, the nearest first. */
export function makeNearbyList(services: Services, filter: NearbyFilter) {
  // The next page depends on the length of the unfiltered response. A page whose users are all
  // left out by the avatar check still leads to the next one; only an empty response ends the
  // list.
  return new PagedList<NearbyPerson, number>({
    ...peopleListOptions(
      peopleOf(services),
      (page = 1) => {
        // Read for each request, so a reload after a move uses the new position. Without a
        // position, both values are undefined.
        const { latitude: lat, longitude: lng } = services.location.position ?? {};
        return Search.queryNearbyUser({ page, lat, lng, ...filter.requestFields });
      },
      ({ list }, page = 1) => ({
        items: list.filter((user) => !isUnderReview(user.avatar)).map(toNearbyPerson),
        nextCursor: list.length > 0 ? page + 1 : undefined,
      }),
    ),
    key: ({ userId }) => userId,
  });
}

/*
 * Builds the paged list of a region's people for a given filter. The filter is read inside
 * `loadPage`, so each request uses its state at that moment, and a change doesn't need a new list.
 */
import { isDefaultAvatar, Search } from '@/api/client/search';
import type { Services } from '@/app/services';
import type { NearbyFilter } from '@/map/NearbyFilter';
import { type NearbyPerson, toNearbyPerson } from '@/people/nearby/NearbyPerson';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { PagedList } from '@/ui_kit/lists/PagedList';

const FIRST_PAGE_SIZE = 30;
const PAGE_SIZE = 21;

/** The people of a region who match the filter. */
export function makeActiveUserList(services: Services, adminCode: string, filter: NearbyFilter) {
  const people = peopleOf(services);
  const loadPage = (cursor: number) => {
    const { latitude: lat, longitude: lng } = services.location.position ?? {};
    const pageSize = cursor ? PAGE_SIZE : FIRST_PAGE_SIZE;
    // Override `isActive` from `requestFields`, because in a region, all users can find people who aren't
    // active now.
    const { isOpen, isOnline } = filter.current;
    // `isActive` has to follow the spread to win. With `isOpen` false it becomes undefined, and
    // otherwise it equals `isOnline`.
    const criteria = { ...filter.requestFields, isActive: isOpen ? isOnline : undefined };
    return Search.queryUserByCode({ adminCode, cursor, pageSize, lat, lng, ...criteria });
  };
  // `nextCursor` depends on the reply before default avatars are removed, so a page left with no
  // visible people doesn't end the list.
  return new PagedList<NearbyPerson, number>({
    ...peopleListOptions(
      people,
      (cursor = 0) => loadPage(cursor),
      ({ list, cursor }) => ({
        items: list.filter((user) => !isDefaultAvatar(user)).map(toNearbyPerson),
        nextCursor: (list.length > 0 && cursor) || undefined,
      }),
    ),
    key: ({ userId }) => userId,
  });
}

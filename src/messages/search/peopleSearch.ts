import { Search } from '@/api/client/search';
import type { UserInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { Services } from '@/app/services';
import { type People, peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { DebouncedSearch } from '@/ui_kit/inputs/DebouncedSearch';
import { PagedList } from '@/ui_kit/lists/PagedList';

export type PeopleSearch = DebouncedSearch<string, PagedList<UserInfo>>;

/** If the first page has fewer people than this, there is no second page. */
const PEOPLE_PER_PAGE = 15;

/** Creates a search for a keyword in the names of all people on the server. */
export function createPeopleSearch(services: Services): PeopleSearch {
  const people = peopleOf(services);
  const search: PeopleSearch = new DebouncedSearch(async (keyword) => {
    const { found } = search;
    const isRepeated = found?.query === keyword;
    if (isRepeated) {
      await found.results.refetchLoaded();
      return found.results;
    }
    const list = createList(people, keyword);
    return (await list.refresh()) ? list : undefined;
  });
  return search;
}

const createList = (people: People, keyword: string) =>
  new PagedList<UserInfo>({
    ...peopleListOptions(
      people,
      (page = 1) => Search.searchUserByKeyword(keyword, page),
      ({ list }, page = 1) => {
        const hasNextPage = page === 1 ? list.length >= PEOPLE_PER_PAGE : list.length > 0;
        return { items: list, nextCursor: hasNextPage ? page + 1 : undefined };
      },
    ),
    key: ({ userId }) => userId,
  });

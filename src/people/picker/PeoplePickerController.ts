import { makeAutoObservable } from 'mobx';
import { isFromCache } from '@/api/client/cachedReply';
import { SnsRelation } from '@/api/client/sns';
import type { Services } from '@/app/services';
import { DebouncedSearch } from '@/ui_kit/inputs/DebouncedSearch';
import { PagedList } from '@/ui_kit/lists/PagedList';
import type { RefreshableList } from '@/ui_kit/lists/RefreshListView';
import { loadAliases } from '../loadAliases';
import { type People, peopleOf } from '../People';
import type { Person } from '../Person';
import { peopleListOptions } from '../peopleListOptions';
import type { RecentPeople } from './RecentPeople';

/** The people whom the user can pick: recent and suggested people, or the results of a search by name. */
export class PeoplePickerController {
  readonly suggestions: PagedList<number>;
  searchText = '';
  private readonly nameSearch = new DebouncedSearch(async (keyword: string) => {
    const list = this.createList(keyword);
    return (await list.refresh()) ? list : undefined;
  });
  private readonly people: People;

  constructor(
    services: Services,
    /** People whom the user has picked before. They are shown above the suggestions. */
    private readonly recent?: RecentPeople,
  ) {
    this.people = peopleOf(services);
    this.suggestions = this.createList();
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    void this.suggestions.start();
  }

  close(): void {
    this.nameSearch.stop();
  }

  /** The search text without the space that keyboards add after an autocompleted word. */
  get query(): string {
    return this.searchText.trim();
  }

  /** The paging and loading state of the list that is shown. */
  get list(): RefreshableList {
    const { nameSearch, query } = this;
    if (query === '') return this.suggestions;
    const { found, hasFailed } = nameSearch;
    if (found) return found.results;
    return { loaded: !hasFailed, failed: hasFailed, refresh: () => nameSearch.searchNow(query) };
  }

  /** The query whose results are shown. During a search, this is still the previous query. */
  get shownQuery(): string {
    return this.nameSearch.found?.query ?? '';
  }

  get shownPeople(): Person[] {
    return this.query === '' ? this.recentAndSuggestedPeople : this.foundPeople;
  }

  private get foundPeople(): Person[] {
    const ids = this.nameSearch.found?.results.items ?? [];
    return ids.map((userId) => this.people.get(userId));
  }

  private get recentAndSuggestedPeople(): Person[] {
    const recentUsers = this.recent?.users ?? [];
    const recentIds = new Set(recentUsers.map(({ userId }) => userId));
    const otherIds = this.suggestions.items.filter((userId) => !recentIds.has(userId));
    return [...recentUsers, ...otherIds.map((userId) => this.people.get(userId))];
  }

  /** False while the list is loading. */
  get hasNoResults(): boolean {
    const { nameSearch, query, suggestions } = this;
    const isLoaded = query === '' ? suggestions.loaded : nameSearch.found?.query === query;
    return isLoaded && this.shownPeople.length === 0;
  }

  /** Searches for the text after a delay. If the text is empty, shows the suggestions again. */
  search(text: string): void {
    const previousQuery = this.query;
    this.searchText = text;
    if (this.query === previousQuery) return;
    if (this.query === '') this.nameSearch.clear();
    else void this.nameSearch.searchDebounced(this.query);
  }

  /** Creates the list of people whose name contains the keyword, or of suggested people without a keyword. */
  private createList(keyword?: string): PagedList<number> {
    return new PagedList({
      ...peopleListOptions(
        this.people,
        (page = 1) => this.withAliases(SnsRelation.getMentionList(keyword, page)),
        ({ users }, page = 1) => ({
          items: users.map(({ userId }) => userId),
          nextCursor: users.length > 0 ? page + 1 : undefined,
        }),
      ),
      key: (userId) => userId,
    });
  }

  /** Returns the people immediately, and loads the user's aliases for them afterwards. */
  private async withAliases(request: ReturnType<typeof SnsRelation.getMentionList>): typeof request {
    const reply = await request;
    if (reply && !isFromCache(reply)) void loadAliases(this.people, reply.users);
    return reply;
  }
}

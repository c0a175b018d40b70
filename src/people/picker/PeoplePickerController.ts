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
    const list = this.listOf(keyword);
    return (await list.refresh()) ? list : undefined;
  });
  private readonly people: People;

  constructor(
    services: Services,
    /** Shown before the suggestions. */
    private readonly recent?: RecentPeople,
  ) {
    this.people = peopleOf(services);
    this.suggestions = this.listOf();
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    void this.suggestions.start();
  }

  close(): void {
    this.nameSearch.stop();
  }

  /** Trimmed, since keyboards add a space after an autocompleted word. */
  get query(): string {
    return this.searchText.trim();
  }

  /** The paging and loading state of the list that is shown. */
  get list(): RefreshableList {
    const { nameSearch, query } = this;
    if (query === '') return this.suggestions;
    const { found, hasFailed } = nameSearch;
    if (found) return found.results;
    return { loaded: !hasFailed, failed: hasFailed, refresh: () => nameSearch.search(query) };
  }

  /** The query whose results are shown. During a search, this is still the previous query. */
  get shownQuery(): string {
    return (this.query && this.nameSearch.found?.query) ?? '';
  }

  /** The people to show. Recent people come first, and aren't repeated among the suggestions. */
  get users(): Person[] {
    const { suggestions, recent, nameSearch, query, people } = this;
    const personOf = (userId: number) => people.get(userId);
    if (query !== '') return (nameSearch.found?.results.items ?? []).map(personOf);
    const recentUsers = recent?.users ?? [];
    const recentIds = new Set(recentUsers.map(({ userId }) => userId));
    return [...recentUsers, ...suggestions.items.filter((userId) => !recentIds.has(userId)).map(personOf)];
  }

  /** False while the list is loading. */
  get hasNoResults(): boolean {
    const { nameSearch, query, suggestions } = this;
    const isLoaded = query === '' ? suggestions.loaded : nameSearch.found?.query === query;
    return isLoaded && this.users.length === 0;
  }

  search(text: string): void {
    const { query } = this;
    this.searchText = text;
    if (this.query === query) return;
    if (this.query !== '') void this.nameSearch.searchDebounced(this.query);
    else {
      this.nameSearch.stop();
      this.nameSearch.found = undefined;
    }
  }

  private listOf(keyword?: string): PagedList<number> {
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

  /** Returns the people at once, and loads the user's aliases for them afterwards. */
  private async withAliases(request: ReturnType<typeof SnsRelation.getMentionList>): typeof request {
    const reply = await request;
    if (reply && !isFromCache(reply)) void loadAliases(this.people, reply.users);
    return reply;
  }
}

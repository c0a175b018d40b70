import { makeAutoObservable } from 'mobx';
import { isFromCache } from '@/api/client/callApi';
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

/** Whom the user may mean: those of the last times first, then whom the back end suggests, or a search. */
export class PeoplePickerController {
  readonly suggestions: PagedList<number>;
  searchText = '';
  private readonly finds = new DebouncedSearch(async (keyword: string) => {
    const list = this.listOf(keyword);
    return (await list.refresh()) ? list : undefined;
  });
  private readonly people: People;

  constructor(
    services: Services,
    /** Without them nobody stands before the suggestions. */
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
    this.finds.stop();
  }

  /** Keyboards put a space behind a word that they complete. */
  get query(): string {
    return this.searchText.trim();
  }

  /** What stands below the search field. */
  get list(): RefreshableList {
    const { finds, query } = this;
    if (query === '') return this.suggestions;
    const { found, hasFailed: failed } = finds;
    return found?.results ?? { loaded: !failed, failed, refresh: () => finds.search(query) };
  }

  /** By which those are found who are listed now. */
  get keyword(): string {
    return (this.query && this.finds.found?.query) ?? '';
  }

  /** Nobody is listed twice. */
  get users(): Person[] {
    const { suggestions, recent, finds, query } = this;
    const listed = query === '' ? suggestions.items : (finds.found?.results.items ?? []);
    const first = (query === '' && recent?.users) || [];
    const others = listed.filter((userId) => !first.some((user) => user.userId === userId));
    return [...first, ...others.map((userId) => this.people.get(userId))];
  }

  /** Asked, and none there: unlike a list that is still on its way. */
  get hasNoResults(): boolean {
    const { finds, query, suggestions } = this;
    const answered = query === '' ? suggestions.loaded : finds.found?.query === query;
    return answered && this.users.length === 0;
  }

  search(text: string): void {
    const { query } = this;
    this.searchText = text;
    if (this.query === query) return;
    if (this.query !== '') void this.finds.searchDebounced(this.query);
    else {
      this.finds.stop();
      this.finds.found = undefined;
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

  /** They stand there at once, and a moment later under the names by which the user knows them. */
  private async withAliases(request: ReturnType<typeof SnsRelation.getMentionList>): typeof request {
    const reply = await request;
    if (reply && !isFromCache(reply)) void loadAliases(this.people, reply.users);
    return reply;
  }
}

import { makeAutoObservable, runInAction } from 'mobx';
import { wasKept } from '@/api/client/callApi';
import { SnsRelation } from '@/api/client/sns';
import type { Services } from '@/app/services';
import { PagedList } from '@/ui_kit/lists/PagedList';
import type { RefreshableList } from '@/ui_kit/lists/RefreshListView';
import { learnNames } from '../learnNames';
import { type People, peopleOf } from '../People';
import type { Person } from '../Person';
import { peoplePages } from '../peoplePages';
import type { RecentPeople } from './RecentPeople';

const SEARCH_DELAY = 1000;

/** Whom the user may mean: those of the last times first, then whom the back end suggests, or a search. */
export class PeoplePickerController {
  readonly suggestions: PagedList<number>;
  searchText = '';
  /** Whom the last search found; they stay until the next one is answered. */
  private found?: { keyword: string; list: PagedList<number> } = undefined;
  private hasSearchFailed = false;
  private searchTimer?: ReturnType<typeof setTimeout>;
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
    clearTimeout(this.searchTimer);
  }

  /** Keyboards put a space behind a word that they complete. */
  get query(): string {
    return this.searchText.trim();
  }

  /** What stands below the search field. */
  get list(): RefreshableList {
    const { found, hasSearchFailed: failed, query } = this;
    if (query === '') return this.suggestions;
    return found?.list ?? { loaded: !failed, failed, refresh: () => this.searchKeyword(query) };
  }

  /** By which those are found who are listed now. */
  get keyword(): string {
    return this.found?.keyword ?? '';
  }

  /** Nobody is listed twice. */
  get users(): Person[] {
    const { suggestions, recent, found, query } = this;
    const listed = query === '' ? suggestions.items : (found?.list.items ?? []);
    const first = (query === '' && recent?.users) || [];
    const others = listed.filter((userId) => !first.some((user) => user.userId === userId));
    return [...first, ...others.map((userId) => this.people.of(userId))];
  }

  /** Asked, and none there: unlike a list that is still on its way. */
  get nobody(): boolean {
    const { found, query, suggestions } = this;
    const answered = query === '' ? suggestions.loaded : found?.keyword === query;
    return answered && this.users.length === 0;
  }

  search(text: string): void {
    this.searchText = text;
    this.hasSearchFailed = false;
    clearTimeout(this.searchTimer);
    const { query } = this;
    if (query === '') this.found = undefined;
    else this.searchTimer = setTimeout(() => void this.searchKeyword(query), SEARCH_DELAY);
  }

  private async searchKeyword(keyword: string): Promise<void> {
    if (this.found?.keyword === keyword) return;
    this.hasSearchFailed = false;
    const list = this.listOf(keyword);
    const isFound = await list.refresh();
    if (this.query !== keyword) return;
    runInAction(() => {
      this.hasSearchFailed = !isFound;
      this.found = isFound ? { keyword, list } : undefined;
    });
  }

  private listOf(keyword?: string): PagedList<number> {
    return new PagedList({
      ...peoplePages(
        this.people,
        (page = 1) => this.meet(SnsRelation.getMentionList(keyword, page)),
        ({ users }, page = 1) => ({
          items: users.map(({ userId }) => userId),
          next: users.length > 0 ? page + 1 : undefined,
        }),
      ),
      key: (userId) => userId,
    });
  }

  /** They stand there at once, and a moment later under the names by which the user knows them. */
  private async meet(asked: ReturnType<typeof SnsRelation.getMentionList>): typeof asked {
    const reply = await asked;
    if (reply && !wasKept(reply)) void learnNames(this.people, reply.users);
    return reply;
  }
}

import { makeAutoObservable, runInAction } from 'mobx';
import { messageToJsonMap } from '@/api/client/protoJson';
import { SnsRelation } from '@/api/client/sns';
import { type UserMeta, UserMetaSchema } from '@/api/schema/gen/sns/v1/sns_pb';
import type { LocalCacheService } from '@/app/stores/LocalCacheService';
import { PagedList, pagesOf } from '@/ui_kit/lists/PagedList';
import type { RefreshableList } from '@/ui_kit/lists/RefreshListView';

const SEARCH_DELAY = 1000;

/** Whom the user may mean: those of the last times first, then whom the back end suggests, or a search. */
export class PeoplePickerController {
  recentUsers: UserMeta[] = [];
  readonly suggestions: PagedList<UserMeta>;
  searchText = '';
  /** Whom the last search found; they stay until the next one is answered. */
  found?: { keyword: string; users: UserMeta[] } = undefined;
  private hasSearchFailed = false;
  private searchTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly cache: LocalCacheService,
    /** Where the phone keeps those of the last times; without it nobody is remembered. */
    private readonly recentKey?: string,
  ) {
    this.suggestions = new PagedList<UserMeta>({
      ...pagesOf(
        (page = 1) => SnsRelation.getMentionList(undefined, page),
        ({ users }, page = 1) => ({ items: users, next: users.length > 0 ? page + 1 : undefined }),
      ),
      key: ({ userId }) => userId,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): void {
    void this.restoreRecent();
    void this.suggestions.start();
  }

  close(): void {
    clearTimeout(this.searchTimer);
  }

  /** What stands below the search field. */
  get list(): RefreshableList {
    if (this.searchText === '') return this.suggestions;
    const { found, hasSearchFailed: failed, searchText } = this;
    return { loaded: !failed || found !== undefined, failed, refresh: () => this.searchKeyword(searchText) };
  }

  /** Nobody is listed twice. */
  get users(): UserMeta[] {
    if (this.searchText !== '') return this.found?.users ?? [];
    const recent = new Set(this.recentUsers.map(({ userId }) => userId));
    return [...this.recentUsers, ...this.suggestions.items.filter(({ userId }) => !recent.has(userId))];
  }

  /** Asked, and none there: unlike a list that is still on its way. */
  get nobody(): boolean {
    const answered = this.searchText === '' ? this.suggestions.loaded : this.found !== undefined;
    return answered && this.users.length === 0;
  }

  search(text: string): void {
    this.searchText = text;
    this.hasSearchFailed = false;
    clearTimeout(this.searchTimer);
    if (text === '') this.found = undefined;
    else this.searchTimer = setTimeout(() => void this.searchKeyword(text), SEARCH_DELAY);
  }

  rememberPick(user: UserMeta): void {
    this.recentUsers = [user, ...this.recentUsers.filter(({ userId }) => userId !== user.userId)];
    const list = this.recentUsers.map((recent) => messageToJsonMap(UserMetaSchema, recent));
    if (this.recentKey) void this.cache.cacheReplyJson(this.recentKey, list);
  }

  private async searchKeyword(keyword: string): Promise<void> {
    if (this.found?.keyword === keyword) return;
    const reply = await SnsRelation.getMentionList(keyword, 1);
    if (this.searchText !== keyword) return;
    runInAction(() => {
      this.hasSearchFailed = !reply;
      this.found = reply && { keyword, users: reply.users };
    });
  }

  private async restoreRecent(): Promise<void> {
    const users = this.recentKey && (await this.cache.readMessages(this.recentKey, UserMetaSchema));
    runInAction(() => {
      if (users) this.recentUsers = users;
    });
  }
}

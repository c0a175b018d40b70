import { makeAutoObservable } from 'mobx';
import { Search } from '@/api/client/search';
import type { UserInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { MessageSearchHit } from '@/im/client/store/records';
import { imOf } from '@/im/service/imOf';
import { isWithPerson } from '@/im/service/systemChannels';
import { peopleOf } from '@/people/People';
import { peopleListOptions } from '@/people/peopleListOptions';
import { DebouncedSearch } from '@/ui_kit/inputs/DebouncedSearch';
import { PagedList } from '@/ui_kit/lists/PagedList';

/** If the first page has fewer people than this, there is no second page. */
const PEOPLE_PER_PAGE = 15;

/** Messages on the phone are found quickly, so this delay is shorter than the one before a request. */
const CHATS_DELAY_MS = 200;

/**
 * Searches for a keyword in the messages and group names on the phone, and in the names of all people on the
 * server.
 */
export class MessageSearch implements PageController {
  text = '';
  readonly chats = new DebouncedSearch<string, readonly MessageSearchHit[]>(
    (keyword, showFirst) => this.findChats(keyword, showFirst),
    CHATS_DELAY_MS,
  );
  readonly people = new DebouncedSearch((keyword: string) => this.findPeople(keyword));

  constructor(private readonly services: Services) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Updates the results when messages are deleted or recalled. */
  ready(): Disposer[] {
    const { messageDeleted, channelCleared, messageRefreshed } = imOf(this.services).events;
    const repeatSearch = () => {
      const { found, isSearching } = this.chats;
      if (found && !isSearching) void this.chats.search(found.query);
    };
    return [
      messageDeleted.add('search', repeatSearch),
      channelCleared.add('search', repeatSearch),
      messageRefreshed.add('search', ({ extra }) => extra.revoke && repeatSearch()),
      this.services.device.lifecycle.refreshWhenOutdated(this.search),
    ];
  }

  close(): void {
    for (const search of [this.chats, this.people]) search.stop();
  }

  /** Trimmed, because keyboards add a space after a completed word. */
  private get keyword(): string {
    return this.text.trim();
  }

  /** Searches once the user stops typing. The results stay when the user empties the search field. */
  setText(text: string): void {
    const { keyword } = this;
    this.text = text;
    if (this.keyword === keyword) return;
    for (const search of [this.chats, this.people]) {
      if (this.keyword === '') {
        search.stop();
        search.hasFailed = false;
      } else {
        void search.searchDebounced(this.keyword);
      }
    }
  }

  /**
   * Searches without waiting for a pause in typing. Searching for the same keyword again updates the results.
   */
  async search(): Promise<void> {
    const { keyword, chats } = this;
    if (keyword !== '') await Promise.all([chats.search(keyword), this.searchPeople(keyword)]);
  }

  private async searchPeople(keyword: string): Promise<void> {
    const { people } = this;
    if (people.found?.query === keyword) {
      people.stop();
      await people.found.results.refetchLoaded();
    } else {
      await people.search(keyword);
    }
  }

  /** False while one of the searches is still running. */
  get hasNoResults(): boolean {
    const chats = this.chats.found;
    const people = this.people.found;
    if (!chats || !people) return false;
    return chats.query === people.query && chats.results.length === 0 && people.results.empty;
  }

  private async findChats(
    keyword: string,
    showFirst: (hits: readonly MessageSearchHit[]) => void,
  ): Promise<readonly MessageSearchHit[] | undefined> {
    const im = imOf(this.services);
    if (!(await im.untilStoreOpen())) return undefined;
    const onFirstHits = (firstHits: readonly MessageSearchHit[]) => {
      // An empty list would tell the user that there are no results, so show nothing yet.
      if (firstHits.length === 0) return;
      this.loadNames(firstHits);
      showFirst(firstHits);
    };
    const hits = await im.messages.search(keyword, onFirstHits).catch(this.services.reportError);
    if (!hits) return undefined;
    this.loadNames(hits);
    return hits;
  }

  /** Loads the names in the background, so that the search results appear immediately. */
  private loadNames(hits: readonly MessageSearchHit[]): void {
    const people = hits.map(({ channel }) => channel).filter(isWithPerson);
    const { users } = imOf(this.services);
    users.load(people.map(({ channelId }) => channelId)).catch(this.services.reportError);
  }

  private async findPeople(keyword: string): Promise<PagedList<UserInfo> | undefined> {
    const list = new PagedList<UserInfo>({
      ...peopleListOptions(
        peopleOf(this.services),
        (page = 1) => Search.searchUserByKeyword(keyword, page),
        ({ list }, page = 1) => {
          const hasNextPage = page === 1 ? list.length >= PEOPLE_PER_PAGE : list.length > 0;
          return { items: list, nextCursor: hasNextPage ? page + 1 : undefined };
        },
      ),
      key: ({ userId }) => userId,
    });
    return (await list.refresh()) ? list : undefined;
  }
}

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

/** So many people come at once; fewer are all there are. */
const FULL_PAGE = 15;

/** One word is looked for in all messages on the phone and among all people. */
export class MessageSearch implements PageController {
  text = '';
  readonly chats = new DebouncedSearch((keyword: string) => this.findChats(keyword));
  readonly people = new DebouncedSearch((keyword: string) => this.findPeople(keyword));

  constructor(private readonly services: Services) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** What was found can be deleted or taken back: in a chat above, too. */
  ready(): Disposer[] {
    const { messageDeleted, channelCleared, messageRefreshed } = imOf(this.services).events;
    const lookAgain = () => {
      const { found, isSearching } = this.chats;
      if (found && !isSearching) void this.chats.search(found.query);
    };
    return [
      messageDeleted.add('search', lookAgain),
      channelCleared.add('search', lookAgain),
      messageRefreshed.add('search', ({ extra }) => extra.revoke && lookAgain()),
      this.services.device.lifecycle.afterLongAbsence(this.search),
    ];
  }

  close(): void {
    for (const search of [this.chats, this.people]) search.stop();
  }

  /** Keyboards put a space behind a word that they complete. */
  private get keyword(): string {
    return this.text.trim();
  }

  write(text: string): void {
    const { keyword } = this;
    this.text = text;
    if (this.keyword === keyword) return;
    for (const search of [this.chats, this.people]) {
      if (this.keyword === '') search.stop();
      else void search.searchDebounced(this.keyword);
    }
  }

  /** What the user has typed, without a wait. For the same word once more: it may have been said since. */
  async search(): Promise<void> {
    const { keyword, chats, people } = this;
    if (keyword === '') return;
    const known = people.found?.query === keyword ? people.found.results : undefined;
    if (known) people.stop();
    await Promise.all([chats.search(keyword), known ? known.refetchLoaded() : people.search(keyword)]);
  }

  /** Looked everywhere, and nobody and nothing is there. */
  get hasNothing(): boolean {
    const [chats, people] = [this.chats.found, this.people.found];
    if (!chats || !people) return false;
    return chats.query === people.query && chats.results.length === 0 && people.results.empty;
  }

  private async findChats(keyword: string): Promise<readonly MessageSearchHit[] | undefined> {
    const im = imOf(this.services);
    if (!(await im.untilStoreOpen())) return undefined;
    const results = await im.messages.search(keyword);
    const people = results.map(({ channel }) => channel).filter(isWithPerson);
    // They stand there at once, and a moment later under their names.
    im.users.load(people.map(({ channelId }) => channelId)).catch(this.services.reportError);
    return results;
  }

  private async findPeople(keyword: string): Promise<PagedList<UserInfo> | undefined> {
    const list = new PagedList<UserInfo>({
      ...peopleListOptions(
        peopleOf(this.services),
        (page = 1) => Search.searchUserByKeyword(keyword, page),
        ({ list }, page = 1) => ({
          items: list,
          nextCursor: list.length > 0 && (page > 1 || list.length >= FULL_PAGE) ? page + 1 : undefined,
        }),
      ),
      key: ({ userId }) => userId,
    });
    return (await list.refresh()) ? list : undefined;
  }
}

import { makeAutoObservable, runInAction } from 'mobx';
import { Search } from '@/api/client/search';
import type { UserInfo } from '@/api/schema/gen/search/v1/search_pb';
import type { Ending, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { ChannelType, type MessageSearchHit } from '@/im/client/store/records';
import { imOf } from '@/im/service/imOf';
import { systemChannelOf } from '@/im/service/systemChannels';
import { peopleOf } from '@/people/People';
import { peoplePages } from '@/people/peoplePages';
import { PagedList } from '@/ui_kit/lists/PagedList';

const DEBOUNCE = 1000;
/** So many people come at once; fewer are all there are. */
const FULL_PAGE = 15;

/** What a search has found, and for which word. */
interface Found<Results> {
  readonly keyword: string;
  readonly results: Results;
}

/** One word is looked for in all messages on the phone and among all people. */
export class MessageSearch implements PageController {
  text = '';
  /** What was found last stays until something newer is there. */
  chats?: Found<readonly MessageSearchHit[]> = undefined;
  people?: Found<PagedList<UserInfo>> = undefined;
  /** The people could not be asked for. */
  hasFailed = false;
  private keyword = '';
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly services: Services) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** What was found can be deleted or taken back: in a chat above, too. */
  ready(): Ending[] {
    const { messageDeleted, channelCleared, messageRefreshed } = imOf(this.services).events;
    const lookAgain = () => {
      if (this.chats) this.searchChats(this.chats.keyword).catch(this.services.reportError);
    };
    return [
      messageDeleted.add('search', lookAgain),
      channelCleared.add('search', lookAgain),
      messageRefreshed.add('search', ({ extra }) => extra.revoke && lookAgain()),
      this.services.device.lifecycle.afterLongAway(this.search),
    ];
  }

  close(): void {
    clearTimeout(this.timer);
  }

  write(text: string): void {
    this.text = text;
    clearTimeout(this.timer);
    if (text !== '') this.timer = setTimeout(this.search, DEBOUNCE);
  }

  /** What the user has typed, without a wait. For the same word once more: it may have been said since. */
  async search(): Promise<void> {
    clearTimeout(this.timer);
    // Keyboards put a space behind a word that they complete.
    const keyword = this.text.trim();
    const known = this.people?.keyword === keyword ? this.people.results : undefined;
    const isUnderWay = keyword === this.keyword && !known && !this.hasFailed;
    if (keyword === '' || isUnderWay) return;
    this.keyword = keyword;
    this.hasFailed = false;
    await Promise.all([this.searchChats(keyword), known ? known.renew() : this.searchPeople(keyword)]);
  }

  /** Looked everywhere, and nobody and nothing is there. */
  get hasNothing(): boolean {
    const { chats, people } = this;
    if (!chats || !people) return false;
    return chats.keyword === people.keyword && chats.results.length === 0 && people.results.empty;
  }

  private async searchChats(keyword: string): Promise<void> {
    const im = imOf(this.services);
    if (!(await im.untilStoreOpen())) return;
    const results = await im.messages.search(keyword);
    if (this.keyword !== keyword) return;
    runInAction(() => {
      this.chats = { keyword, results };
    });
    const people = results.flatMap(({ channel: { channelId, channelType } }) =>
      channelType === ChannelType.person && !systemChannelOf(channelId) ? [channelId] : [],
    );
    await im.users.load(people);
  }

  private async searchPeople(keyword: string): Promise<void> {
    const results = new PagedList<UserInfo>({
      ...peoplePages(
        peopleOf(this.services),
        (page = 1) => Search.searchUserByKeyword(keyword, page),
        ({ list }, page = 1) => ({
          items: list,
          next: list.length > 0 && (page > 1 || list.length >= FULL_PAGE) ? page + 1 : undefined,
        }),
      ),
      key: ({ userId }) => userId,
    });
    const isFound = await results.refresh();
    if (this.keyword !== keyword) return;
    runInAction(() => {
      this.hasFailed = !isFound;
      // Those found for another word would pass for this one's.
      this.people = isFound ? { keyword, results } : undefined;
    });
  }
}

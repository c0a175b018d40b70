import { makeAutoObservable } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { imOf } from '@/im/service/imOf';
import { type ChatSearch, createChatSearch } from './chatSearch';
import { createPeopleSearch, type PeopleSearch } from './peopleSearch';

/** Searches for the same keyword in the chats on the phone and in the names of all people. */
export class MessageSearch implements PageController {
  text = '';
  readonly chats: ChatSearch;
  readonly people: PeopleSearch;

  constructor(private readonly services: Services) {
    this.chats = createChatSearch(services);
    this.people = createPeopleSearch(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Updates the results when messages are deleted or recalled. */
  ready(): Disposer[] {
    const { messageDeleted, channelCleared, messageRefreshed } = imOf(this.services).events;
    const updateChats = () => {
      const { found, isSearching } = this.chats;
      if (found && !isSearching) void this.chats.searchNow(found.query);
    };
    return [
      messageDeleted.add('search', updateChats),
      channelCleared.add('search', updateChats),
      messageRefreshed.add('search', ({ extra }) => extra.revoke && updateChats()),
      this.services.device.lifecycle.refreshWhenOutdated(this.searchNow),
    ];
  }

  close(): void {
    this.stop();
  }

  /** Trimmed, because keyboards add a space after a completed word. */
  private get keyword(): string {
    return this.text.trim();
  }

  /** Searches once the user stops typing. The results stay when the user empties the search field. */
  setText(text: string): void {
    const previousKeyword = this.keyword;
    this.text = text;
    const { keyword, chats, people } = this;
    if (keyword === previousKeyword) return;
    if (keyword === '') {
      this.stop();
    } else {
      void chats.searchDebounced(keyword);
      void people.searchDebounced(keyword);
    }
  }

  /** Searches without waiting for a pause in typing, or updates the results for the same keyword. */
  async searchNow(): Promise<void> {
    const { keyword, chats, people } = this;
    if (keyword !== '') await Promise.all([chats.searchNow(keyword), people.searchNow(keyword)]);
  }

  /** Whether to offer to repeat the search. */
  get hasFailed(): boolean {
    return this.keyword !== '' && this.people.hasFailed;
  }

  /** Whether both searches have found nothing for the same keyword. */
  get hasNoResults(): boolean {
    const chats = this.chats.found;
    const people = this.people.found;
    if (!chats || !people) return false;
    return chats.query === people.query && chats.results.length === 0 && people.results.empty;
  }

  private stop(): void {
    this.chats.stop();
    this.people.stop();
  }
}

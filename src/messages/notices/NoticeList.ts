import { makeAutoObservable, observable, runInAction } from 'mobx';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { type ChannelKey, ChannelType } from '@/im/client/store/records';
import type { ImController } from '@/im/service/ImController';
import { imOf } from '@/im/service/imOf';
import { type AccountSwitches, switchesOf } from '@/settings/switches/AccountSwitches';
import { type NoticeSwitch, noticeChannels } from '@/settings/switches/switches';
import { PagedList, type PagedListOptions } from '@/ui_kit/lists/PagedList';
import type { Page } from '@/ui_kit/lists/PageFetcher';
import { isListVisible, subscribeToNotices } from './subscribeToNotices';

/** Like `PagedListOptions`, but with a required key, by which the list remembers unread notices. */
type Pages<Item> = Omit<PagedListOptions<Item, number>, 'key'> & {
  key: (item: Item) => string | number;
};

/**
 * A list of notices from the server, such as new fans or likes. The chat list also shows a conversation for
 * each kind of notice. When the user sees the loaded notices, that conversation is marked as read.
 */
export class NoticeList<Item extends { isUnread: boolean }> implements PageController {
  isPanelOpen = false;
  readonly list: PagedList<Item>;
  /** Keys of the notices that were unread when they were loaded. They stay marked until the page closes. */
  private readonly unread = observable.set<string | number>();
  private readonly im: ImController;
  private readonly switches: AccountSwitches;
  private readonly channel: ChannelKey;

  constructor(
    private readonly services: Services,
    /** The account's switch for notifications of this kind. */
    private readonly notificationSwitch: NoticeSwitch,
    private readonly pages: Pages<Item>,
  ) {
    this.list = new PagedList({ ...pages, load: (cursor) => this.load(cursor) });
    this.im = imOf(services);
    this.switches = switchesOf(services);
    this.channel = { channelId: noticeChannels[notificationSwitch], channelType: ChannelType.person };
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    void this.list.restore();
    return [this.services.device.lifecycle.refreshWhenOutdated(this.list.refetchLoaded)];
  }

  onVisible(): Disposer {
    return subscribeToNotices(this.services, this.channel, () => void this.list.prependNew());
  }

  isUnread(item: Item): boolean {
    return this.unread.has(this.pages.key(item));
  }

  /** Whether notifications of this kind are off. Undefined until the account's switches have been loaded. */
  get isMuted(): boolean | undefined {
    const isWanted = this.switches.isOn(this.notificationSwitch);
    return isWanted === undefined ? undefined : !isWanted;
  }

  mute(isMuted: boolean): void {
    this.switches.turn(this.notificationSwitch, !isMuted);
  }

  togglePanel(): void {
    this.isPanelOpen = !this.isPanelOpen;
  }

  private async load(cursor?: number): Promise<Page<Item, number> | undefined> {
    const page = await this.pages.load(cursor);
    if (!page) return undefined;
    const isFirstPage = cursor === undefined;
    if (isFirstPage && isListVisible(this.services, this.channel)) void this.markRead();
    const unreadItems = page.items.filter(({ isUnread }) => isUnread);
    runInAction(() => {
      for (const item of unreadItems) this.unread.add(this.pages.key(item));
    });
    return page;
  }

  private async markRead(): Promise<void> {
    if (await this.im.untilStoreOpen()) await this.im.markRead(this.channel);
  }
}

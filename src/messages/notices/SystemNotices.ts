/*
 * Feeds a paged list with the messages of one channel. Older pages are reached through the
 * `orderSeq` of the oldest message loaded so far, while the subscription made in `onVisible` puts
 * new messages on top. Loading the newest page also marks the channel as read if the list is
 * visible.
 */
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { hasPageFailed } from '@/im/client/messages/HistoryLoader';
import { type ChannelKey, ChannelType, type MessageRecord } from '@/im/client/store/records';
import type { ImController } from '@/im/service/ImController';
import { imOf } from '@/im/service/imOf';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { isListVisible, subscribeToNotices } from './subscribeToNotices';

/** The messages of a system channel, newest first. */
export class SystemNotices implements PageController {
  readonly list: PagedList<MessageRecord>;
  private readonly im: ImController;
  private readonly channel: ChannelKey;

  constructor(
    private readonly services: Services,
    channelId: string,
  ) {
    this.im = imOf(services);
    this.channel = { channelId, channelType: ChannelType.person };
    this.list = new PagedList({ load: (from) => this.load(from), key: ({ clientMsgNo }) => clientMsgNo });
  }

  onVisible(): Disposer {
    return subscribeToNotices(this.services, this.channel, () => void this.list.prependNew());
  }

  /** Loads the messages before `orderSeq`, or the newest ones if it is 0. */
  private async load(orderSeq = 0) {
    const { im, channel, services } = this;
    // `undefined` tells the list that the load failed. A rejected read and a failed page end the
    // same way.
    if (!(await im.untilStoreOpen())) return undefined;
    const page = await im.messages.syncChannelMessages(channel, { orderSeq }).catch(services.reportError);
    if (!page || hasPageFailed(page)) return undefined;
    const { messages, hasMore } = page;
    // Checked after the waiting, as the user may have left meanwhile. Older pages don't change the
    // read position.
    if (orderSeq === 0 && isListVisible(services, channel))
      void im.markRead(channel, messages.at(-1)?.messageSeq);
    // The page comes oldest first: 11 to 30 is shown as 30 to 11, and the next load starts before
    // 11. `toReversed` makes a copy, so `messages[0]` is still the oldest.
    return { items: messages.toReversed(), nextCursor: hasMore ? messages[0]!.orderSeq : undefined };
  }
}

import { computedStruct, makeObservable, observable, reaction, runInAction } from 'mobx';
import { isSystemAccount } from '@/api/client/systemAccounts';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ChannelKey, ChannelRecord, ConversationItem } from '@/im/client/store/records';
import type { ImController } from '@/im/service/ImController';
import { imOf } from '@/im/service/imOf';
import { onUserTravel } from '@/map/distances';
import { ChangeQueue } from './ChangeQueue';
import { ConversationNames } from './ConversationNames';
import { DeletedAccounts } from './DeletedAccounts';

/** Identifies a conversation. The type is necessary, because a group and a person can have the same id. */
export const conversationKey = ({ channelId, channelType }: ChannelKey) => `${channelType}:${channelId}`;

export const conversationsOf = sessionScoped(
  (services, signal) => new ConversationList(imOf(services), services, signal),
);

/**
 * The conversations of the signed-in account. A row re-renders only when its own conversation changes, and
 * the list re-renders only when the order changes.
 */
export class ConversationList {
  readonly deletedAccounts: DeletedAccounts;
  private readonly items = observable.map<string, ConversationItem>(undefined, { deep: false });
  private readonly names: ConversationNames;
  private databaseState: 'loading' | 'loaded' | 'failed' = 'loading';
  private readonly reading = new SingleFlight(() => this.readDatabase());
  private readonly changes = new ChangeQueue();
  private readonly disposers: (() => void)[];

  constructor(
    private readonly im: ImController,
    private readonly services: Services,
    private readonly signal: AbortSignal,
  ) {
    this.names = new ConversationNames(im, signal);
    makeObservable<this, 'databaseState'>(this, { databaseState: observable, keys: computedStruct });
    this.deletedAccounts = new DeletedAccounts(this, services, im.events);
    this.disposers = [
      ...this.subscribeToMessages(),
      reaction(
        () => im.firstSync === 'done',
        // Loads the conversations now if the database didn't exist yet when `load` was called before.
        (isSynced) => isSynced && this.load().catch(services.reportError),
      ),
      // Updates the distances in the list.
      onUserTravel(services.location, () => im.users.refresh()),
      services.device.lifecycle.refreshWhenOutdated(() => im.users.refresh()),
    ];
  }

  end(): void {
    this.deletedAccounts.end();
    for (const dispose of this.disposers) dispose();
  }

  /** The keys of the visible conversations, from top to bottom. */
  get keys(): readonly string[] {
    const visible = [...this.items.values()].filter((item) => !isHidden(item) && !isEmptySystemChannel(item));
    return visible.sort(pinnedAndNewestFirst).map(conversationKey);
  }

  /**
   * Until the state is `loaded`, the list can be empty even though there are conversations. After a failed
   * sync, the conversations are loaded as soon as the server can be reached.
   */
  get state(): 'loading' | 'loaded' | 'failed' {
    const { firstSync } = this.im;
    if (firstSync === 'failed') return 'failed';
    return firstSync === 'done' ? this.databaseState : 'loading';
  }

  get(key: string): ConversationItem | undefined {
    return this.items.get(key);
  }

  /** The conversations with unread messages, including hidden ones. */
  get unread(): ConversationItem[] {
    return [...this.items.values()].filter((item) => item.unreadCount > 0);
  }

  async load(): Promise<void> {
    if (this.databaseState !== 'loaded') await this.reload();
  }

  reload(): Promise<void> {
    return this.reading.run();
  }

  /**
   * Deletes the conversation with its messages and its draft. The user's other devices delete the
   * conversation as soon as this device is online. A new message makes the conversation reappear.
   * `rowHasLeft` delays the deletion on this phone until the row has slid out of view.
   */
  async delete(channel: ChannelKey, rowHasLeft?: Promise<unknown>): Promise<void> {
    const { im, services } = this;
    const newestSeq = () => this.items.get(conversationKey(channel))?.lastMsgSeq ?? 0;
    const lastDeletedSeq = newestSeq();
    im.notifier.onRead(channel).catch(services.reportError);
    const deletingOnServer = mutationQueueOf(services).mutate('deletion', channel.channelId, {
      to: lastDeletedSeq,
    });
    await rowHasLeft;
    const hasNewMessage = newestSeq() > lastDeletedSeq;
    await Promise.all([
      deletingOnServer,
      hasNewMessage || im.conversations.deleteConversation(channel),
      im.messages.clearChannelMessages(channel, lastDeletedSeq),
      im.channels.updateChannelExtra(channel, { draftText: null, draftQuote: null }),
    ]);
  }

  /** Hides the conversation until its next message, and marks it as read. */
  async hide({ channelId, channelType, lastClientMsgNo }: ConversationItem): Promise<void> {
    const { im } = this;
    const channel = { channelId, channelType };
    // Create the channel's record if it doesn't exist yet, because `updateChannelExtra` changes only stored ones.
    await im.channels.saveChannel(channel);
    await im.channels.updateChannelExtra(channel, { hide: lastClientMsgNo });
    // A new message that has arrived while the row was sliding out must stay unread.
    const newest = this.items.get(conversationKey(channel))?.lastClientMsgNo;
    if (newest === lastClientMsgNo) await im.markRead(channel);
  }

  private subscribeToMessages(): (() => void)[] {
    const { events } = this.im;
    return [
      events.conversationsRefreshed.add('list', (items) => this.changes.add(() => this.merge(items))),
      events.conversationDeleted.add('list', (channel) =>
        this.changes.add(() => this.items.delete(conversationKey(channel))),
      ),
      events.allConversationsCleared.add('list', () => this.changes.add(() => this.markAllRead())),
      events.channelRefreshed.add('list', (channel) => this.changes.add(() => this.mergeChannel(channel))),
    ];
  }

  private async readDatabase(): Promise<void> {
    const { im } = this;
    if (!(await im.untilStoreOpen())) return;
    // Changes that are reported during the query are newer than its result, so apply them afterwards.
    this.changes.pause();
    const items = await im.conversations.getAll().catch(this.services.reportError);
    if (this.signal.aborted) return;
    runInAction(() => {
      this.merge(items ?? []);
      this.changes.resume();
      this.databaseState = items ? 'loaded' : 'failed';
    });
  }

  private merge(items: readonly ConversationItem[]): void {
    for (const item of items) {
      if (item.isDeleted) this.items.delete(conversationKey(item));
      else this.items.set(conversationKey(item), item);
      this.forgetOutdatedHiding(item);
    }
    this.names.load(items.filter((item) => !item.isDeleted)).catch(this.services.reportError);
  }

  /**
   * Deletes `extra.hide` once a new message has made the conversation visible again. Otherwise, the
   * conversation would be hidden again if that message were deleted.
   */
  private forgetOutdatedHiding(item: ConversationItem): void {
    if (item.channel.extra?.hide === undefined || isHidden(item)) return;
    this.im.channels.updateChannelExtra(item, { hide: null }).catch(this.services.reportError);
  }

  private mergeChannel(channel: ChannelRecord): void {
    const item = this.items.get(conversationKey(channel));
    if (item) this.items.set(conversationKey(item), { ...item, channel });
  }

  private markAllRead(): void {
    for (const item of this.unread) this.items.set(conversationKey(item), { ...item, unreadCount: 0 });
  }
}

/** A conversation stays hidden until its last message changes. */
const isHidden = ({ channel, lastClientMsgNo }: ConversationItem) => channel.extra?.hide === lastClientMsgNo;

/** The server can withdraw all messages of a system channel. The list then hides the channel. */
const isEmptySystemChannel = ({ channelId, lastMessage }: ConversationItem) =>
  !lastMessage && isSystemAccount(channelId);

const pinnedAndNewestFirst = (one: ConversationItem, other: ConversationItem) =>
  Number(other.channel.top) - Number(one.channel.top) || other.lastMsgTimestamp - one.lastMsgTimestamp;

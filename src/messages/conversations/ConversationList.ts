import { computedStruct, makeObservable, observable, reaction, runInAction } from 'mobx';
import { ImChannel } from '@/api/client/im';
import { SingleFlight } from '@/app/SingleFlight';
import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import {
  type ChannelKey,
  type ChannelRecord,
  ChannelType,
  type ConversationItem,
  type MessageRecord,
} from '@/im/client/store/records';
import { isSystemAccount } from '@/im/client/systemAccounts';
import type { ImController } from '@/im/service/ImController';
import { imOf } from '@/im/service/imOf';
import { isWithPerson } from '@/im/service/systemChannels';
import { onUserTravel } from '@/map/distances';
import { peopleOf } from '@/people/People';

/** Contains the type, because a group and a person can have the same id. */
export const keyOf = ({ channelId, channelType }: ChannelKey) => `${channelType}:${channelId}`;

export const conversationsOf = sessionScoped(
  (services, signal) => new ConversationList(imOf(services), services, signal),
);

type Unobserved = 'isRead' | 'deletedAccounts';

/**
 * The conversations of the signed-in account from the phone's database. A row re-renders only when its own
 * conversation changes, and the list only when the order changes.
 */
export class ConversationList {
  /** Whether conversations with deleted accounts were hidden and the user hasn't been told yet. */
  hasHiddenDeletedAccounts = false;
  private isRead = false;
  private readonly items = observable.map<string, ConversationItem>(undefined, { deep: false });
  private readonly readOnce = new SingleFlight(() => this.read());
  private isReading = false;
  /** The ids of groups whose names are being fetched. */
  private readonly pendingGroupNames = new Set<string>();
  /** Changes that aren't applied to the list yet. */
  private queuedChanges: (() => void)[] = [];
  private readonly disposers: (() => void)[];

  constructor(
    private readonly im: ImController,
    private readonly services: Services,
    private readonly signal: AbortSignal,
  ) {
    makeObservable<this, Unobserved>(this, {
      hasHiddenDeletedAccounts: observable,
      isRead: observable,
      keys: computedStruct,
      deletedAccounts: computedStruct,
    });
    const { events } = im;
    this.disposers = [
      events.conversationsRefreshed.add('list', (items) => this.enqueueChange(() => this.merge(items))),
      events.newMessages.add('list', (messages) => this.markAuthorsActive(messages)),
      events.conversationDeleted.add('list', (channel) =>
        this.enqueueChange(() => this.items.delete(keyOf(channel))),
      ),
      events.allConversationsCleared.add('list', () => this.enqueueChange(() => this.markAllRead())),
      events.channelRefreshed.add('list', (channel) => this.enqueueChange(() => this.mergeChannel(channel))),
      reaction(
        () => this.deletedAccounts,
        (keys) => this.hideDeletedAccounts(keys),
      ),
      reaction(
        () => im.firstSync === 'done',
        // An earlier `load` had no effect if the database didn't exist yet.
        (isSynced) => isSynced && this.load().catch(services.reportError),
      ),
      // Updates the distances in the list.
      onUserTravel(services.location, () => im.users.refresh()),
      services.device.lifecycle.afterLongAbsence(() => im.users.refresh()),
    ];
  }

  end(): void {
    for (const end of this.disposers) end();
  }

  /** The keys of the visible conversations, from top to bottom. */
  get keys(): readonly string[] {
    const shown = [...this.items.values()].filter((item) => !isHidden(item) && !isEmptySystemChannel(item));
    return shown.sort(inOrder).map(keyOf);
  }

  /** Whether an empty list really means that there are no conversations. */
  get isLoaded(): boolean {
    return this.isRead && this.im.firstSync === 'done';
  }

  /** Whether the conversations failed to load. They are loaded as soon as the server can be reached. */
  get hasFailed(): boolean {
    return this.im.firstSync === 'failed';
  }

  get(key: string): ConversationItem | undefined {
    return this.items.get(key);
  }

  /** Includes hidden conversations. */
  get unread(): ConversationItem[] {
    return [...this.items.values()].filter((item) => item.unreadCount > 0);
  }

  async load(): Promise<void> {
    if (!this.isRead) await this.reload();
  }

  /** Reads the conversations from the database and fetches missing names. */
  reload(): Promise<void> {
    return this.readOnce.run();
  }

  /**
   * Deletes the conversation with its messages and its draft. The user's other devices delete it as soon as
   * this one is online. A new message brings the conversation back.
   */
  async delete(channel: ChannelKey, hasLeft?: Promise<unknown>): Promise<void> {
    const { im, services } = this;
    const newestSeq = () => this.items.get(keyOf(channel))?.lastMsgSeq ?? 0;
    const newest = newestSeq();
    im.notifier.onRead(channel).catch(services.reportError);
    const deletion = mutationQueueOf(services).mutate('deletion', channel.channelId, newest, undefined);
    await hasLeft;
    await Promise.all([
      deletion,
      // Keep the conversation if a new message has arrived in the meantime.
      newestSeq() === newest && im.conversations.deleteConversation(channel),
      im.messages.clearChannelMessages(channel, newest),
      im.channels.updateChannelExtra(channel, { draftText: null, draftQuote: null }),
    ]);
  }

  /** Hides the conversation until its next message, and marks it as read. */
  async hide({ channel, lastClientMsgNo }: ConversationItem): Promise<void> {
    const { im } = this;
    const { channelId, channelType, extra } = channel;
    await im.channels.saveChannel({ channelId, channelType, extra: { ...extra, hide: lastClientMsgNo } });
    // A new message may have arrived while the row was sliding out.
    if (this.items.get(keyOf(channel))?.lastClientMsgNo === lastClientMsgNo) await im.markRead(channel);
  }

  private async read(): Promise<void> {
    const { im } = this;
    if (!(await im.untilStoreOpen())) return;
    this.isReading = true;
    const items = await im.conversations.getAll().catch(this.services.reportError);
    this.isReading = false;
    if (this.signal.aborted) return;
    runInAction(() => {
      this.merge(items ?? []);
      this.applyChanges();
      this.isRead = true;
    });
  }

  /**
   * Applies all changes of one task together. While the database is being read, changes wait, because they
   * are newer than its result.
   */
  private enqueueChange(change: () => void): void {
    this.queuedChanges.push(change);
    if (this.queuedChanges.length === 1) queueMicrotask(() => this.isReading || this.applyChanges());
  }

  private applyChanges(): void {
    const changes = this.queuedChanges.splice(0);
    runInAction(() => {
      for (const change of changes) change();
    });
  }

  private merge(items: readonly ConversationItem[]): void {
    for (const item of items) {
      if (item.isDeleted) this.items.delete(keyOf(item));
      else this.items.set(keyOf(item), item);
      // The conversation was hidden until this message. If the message is deleted, it must not be hidden
      // again.
      if (item.channel.extra?.hide !== undefined && !isHidden(item))
        this.im.channels.updateChannelExtra(item, { hide: null }).catch(this.services.reportError);
    }
    this.loadNames(items.filter((item) => !item.isDeleted)).catch(this.services.reportError);
  }

  private mergeChannel(channel: ChannelRecord): void {
    const item = this.items.get(keyOf(channel));
    if (item) this.items.set(keyOf(item), { ...item, channel });
  }

  private markAllRead(): void {
    for (const item of this.unread) this.items.set(keyOf(item), { ...item, unreadCount: 0 });
  }

  /** Fetches the names of people and groups, because messages contain only their ids. */
  private async loadNames(items: readonly ConversationItem[]): Promise<void> {
    const { im } = this;
    const groups = items.filter(isGroup);
    const people = items.filter(isWithPerson).map((item) => item.channelId);
    const unknown = people.filter((uid) => !im.users.isLoaded(uid));
    // New messages arrive one by one, so their requests are combined.
    if (unknown.length > 0) void (items.length > 1 ? im.users.load(unknown) : im.users.loadSoon(unknown));
    await Promise.all(groups.map(({ channel }) => channel.channelName || this.loadGroupName(channel)));
  }

  /** Retries until the server answers, because the next message of the group may be far off. */
  private async loadGroupName({ channelId, channelType }: ChannelKey): Promise<void> {
    const { im, pendingGroupNames } = this;
    if (pendingGroupNames.has(channelId)) return;
    pendingGroupNames.add(channelId);
    const info = await im.retryUntilAnswered(() => ImChannel.getInfo(channelId, true), this.signal);
    if (info && !this.signal.aborted) {
      const { name: channelName, logo: avatar } = info;
      await im.channels.saveChannel({ channelId, channelType, channelName, avatar });
    }
    pendingGroupNames.delete(channelId);
  }

  /** The keys of visible conversations with people whose accounts were deleted. */
  private get deletedAccounts(): readonly string[] {
    const people = peopleOf(this.services);
    const hasEnded = (item: ConversationItem) =>
      isWithPerson(item) && people.getByImUid(item.channelId).isDeleted;
    return [...this.items.values()].filter((item) => hasEnded(item) && !isHidden(item)).map(keyOf);
  }

  /** Hides the conversations but keeps their messages: only the user deletes those. */
  private hideDeletedAccounts(keys: readonly string[]): void {
    for (const key of keys) this.hide(this.items.get(key)!).catch(this.services.reportError);
    if (keys.length > 0) this.hasHiddenDeletedAccounts = true;
  }

  /** An account that sends messages can't be deleted. */
  private markAuthorsActive(messages: readonly MessageRecord[]): void {
    const people = peopleOf(this.services);
    for (const { fromUid: imUid } of messages) {
      if (people.getByImUid(imUid).isDeleted) people.patch({ imUid, isDeleted: false });
    }
  }
}

const isGroup = ({ channelType }: ChannelKey) => channelType === ChannelType.group;

/** A conversation stays hidden until its last message changes. */
const isHidden = ({ channel, lastClientMsgNo }: ConversationItem) => channel.extra?.hide === lastClientMsgNo;

/** A channel of the product whose messages were all withdrawn. */
const isEmptySystemChannel = ({ channelId, lastMessage }: ConversationItem) =>
  !lastMessage && isSystemAccount(channelId);

/** Pinned ones first, then the newest. */
const inOrder = (one: ConversationItem, other: ConversationItem) =>
  Number(other.channel.top) - Number(one.channel.top) || other.lastMsgTimestamp - one.lastMsgTimestamp;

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

/** Names a conversation: a group may have the id of a person. */
export const keyOf = ({ channelId, channelType }: ChannelKey) => `${channelType}:${channelId}`;

export const conversationsOf = sessionScoped(
  (services, signal) => new ConversationList(imOf(services), services, signal),
);

type Unobserved = 'isRead' | 'deletedAccounts';

/**
 * The conversations of the signed-in account, as the phone's database holds them. Each has a cell of its own:
 * a row is told when its own conversation changes, and the list when the order does.
 */
export class ConversationList {
  /** Conversations with people whose accounts have ended left the list, and nobody has told the user yet. */
  hasHiddenDeletedAccounts = false;
  private isRead = false;
  private readonly items = observable.map<string, ConversationItem>(undefined, { deep: false });
  private readonly reading = new SingleFlight(() => this.read());
  private isReading = false;
  /** Groups whose names are asked for. */
  private readonly nameless = new Set<string>();
  /** What has happened and doesn't show yet. */
  private changes: (() => void)[] = [];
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
      events.conversationsRefreshed.add('list', (items) => this.enqueueChange(() => this.show(items))),
      events.newMessages.add('list', (messages) => this.markAuthorsActive(messages)),
      events.conversationDeleted.add('list', (channel) =>
        this.enqueueChange(() => this.items.delete(keyOf(channel))),
      ),
      events.allConversationsCleared.add('list', () => this.enqueueChange(() => this.showAllRead())),
      events.channelRefreshed.add('list', (channel) => this.enqueueChange(() => this.showChannel(channel))),
      reaction(
        () => this.deletedAccounts,
        (keys) => this.hideDeletedAccounts(keys),
      ),
      reaction(
        () => im.firstSync === 'done',
        // Without the server there may have been no database to read.
        (isSynced) => isSynced && this.load().catch(services.reportError),
      ),
      // Each row tells how far away somebody is.
      onUserTravel(services.location, () => im.users.refresh()),
      services.device.lifecycle.afterLongAway(() => im.users.refresh()),
    ];
  }

  end(): void {
    for (const end of this.disposers) end();
  }

  /** From top to bottom, by `keyOf`. */
  get keys(): readonly string[] {
    const shown = [...this.items.values()].filter((item) => !isHidden(item) && !isEmptied(item));
    return shown.sort(inOrder).map(keyOf);
  }

  /** False while an empty list may only be one that isn't here yet. */
  get isSettled(): boolean {
    return this.isRead && this.im.firstSync === 'done';
  }

  /** What is missing in an empty list couldn't be had. It comes by itself once the server answers. */
  get hasFailed(): boolean {
    return this.im.firstSync === 'failed';
  }

  get(key: string): ConversationItem | undefined {
    return this.items.get(key);
  }

  /** Also those that are hidden. */
  get unread(): ConversationItem[] {
    return [...this.items.values()].filter((item) => item.unreadCount > 0);
  }

  /** Has the conversations there, as soon as somebody wants them. */
  async load(): Promise<void> {
    if (!this.isRead) await this.reload();
  }

  /** Shows what the phone has, then asks for the names that it lacks. */
  reload(): Promise<void> {
    return this.reading.run();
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
      // Somebody may have written meanwhile.
      newestSeq() === newest && im.conversations.deleteConversation(channel),
      im.messages.clearChannelMessages(channel, newest),
      im.channels.updateChannelExtra(channel, { draftText: null, draftQuote: null }),
    ]);
  }

  /** Leaves the conversation out until its next message. What it had unread counts as seen. */
  async hide({ channel, lastClientMsgNo }: ConversationItem): Promise<void> {
    const { im } = this;
    const { channelId, channelType, extra } = channel;
    await im.channels.saveChannel({ channelId, channelType, extra: { ...extra, hide: lastClientMsgNo } });
    // He may have written again while his row was leaving.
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
      this.show(items ?? []);
      this.applyChanges();
      this.isRead = true;
    });
  }

  /**
   * What comes in one go shows in one go. While the database is being read it waits: it is newer than the
   * answer.
   */
  private enqueueChange(change: () => void): void {
    this.changes.push(change);
    if (this.changes.length === 1) queueMicrotask(() => this.isReading || this.applyChanges());
  }

  private applyChanges(): void {
    const changes = this.changes.splice(0);
    runInAction(() => {
      for (const change of changes) change();
    });
  }

  private show(items: readonly ConversationItem[]): void {
    for (const item of items) {
      if (item.isDeleted) this.items.delete(keyOf(item));
      else this.items.set(keyOf(item), item);
      // Deleting the message that brought it back must not hide it again.
      if (item.channel.extra?.hide !== undefined && !isHidden(item))
        this.im.channels.updateChannelExtra(item, { hide: null }).catch(this.services.reportError);
    }
    this.loadNames(items.filter((item) => !item.isDeleted)).catch(this.services.reportError);
  }

  private showChannel(channel: ChannelRecord): void {
    const item = this.items.get(keyOf(channel));
    if (item) this.items.set(keyOf(item), { ...item, channel });
  }

  private showAllRead(): void {
    for (const item of this.unread) this.items.set(keyOf(item), { ...item, unreadCount: 0 });
  }

  /** Messages name their channel by its id only. */
  private async loadNames(items: readonly ConversationItem[]): Promise<void> {
    const { im } = this;
    const groups = items.filter(isGroup);
    const people = items.filter(isWithPerson).map((item) => item.channelId);
    const unknown = people.filter((uid) => !im.users.isLoaded(uid));
    // Messages come one by one, and lists at once.
    if (unknown.length > 0) void (items.length > 1 ? im.users.load(unknown) : im.users.loadSoon(unknown));
    await Promise.all(groups.map(({ channel }) => channel.channelName || this.loadGroupName(channel)));
  }

  /** Asks until the server answers: a group may be silent for long, and would stay without a name. */
  private async loadGroupName({ channelId, channelType }: ChannelKey): Promise<void> {
    const { im, nameless } = this;
    if (nameless.has(channelId)) return;
    nameless.add(channelId);
    const info = await im.retryUntilAnswered(() => ImChannel.getInfo(channelId, true), this.signal);
    if (info && !this.signal.aborted) {
      const { name: channelName, logo: avatar } = info;
      await im.channels.saveChannel({ channelId, channelType, channelName, avatar });
    }
    nameless.delete(channelId);
  }

  /** Those on the list whose partners' accounts have ended. */
  private get deletedAccounts(): readonly string[] {
    const people = peopleOf(this.services);
    const hasEnded = (item: ConversationItem) =>
      isWithPerson(item) && people.getByImUid(item.channelId).isDeleted;
    return [...this.items.values()].filter((item) => hasEnded(item) && !isHidden(item)).map(keyOf);
  }

  /** Whatever the server says of somebody, what he wrote is the user's to delete. */
  private hideDeletedAccounts(keys: readonly string[]): void {
    for (const key of keys) this.hide(this.items.get(key)!).catch(this.services.reportError);
    if (keys.length > 0) this.hasHiddenDeletedAccounts = true;
  }

  /** Whoever writes is there. */
  private markAuthorsActive(messages: readonly MessageRecord[]): void {
    const people = peopleOf(this.services);
    for (const { fromUid: imUid } of messages) {
      if (people.getByImUid(imUid).isDeleted) people.patch({ imUid, isDeleted: false });
    }
  }
}

const isGroup = ({ channelType }: ChannelKey) => channelType === ChannelType.group;

/** It is hidden as long as its last message is the one that it was hidden with. */
const isHidden = ({ channel, lastClientMsgNo }: ConversationItem) => channel.extra?.hide === lastClientMsgNo;

/** The product has taken back all that it said there. */
const isEmptied = ({ channelId, lastMessage }: ConversationItem) =>
  !lastMessage && isSystemAccount(channelId);

/** Pinned ones first, then the newest. */
const inOrder = (one: ConversationItem, other: ConversationItem) =>
  Number(other.channel.top) - Number(one.channel.top) || other.lastMsgTimestamp - one.lastMsgTimestamp;

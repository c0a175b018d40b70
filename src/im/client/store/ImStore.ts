import type { ConversationInfo, MessageExtra, MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import type { MessageContent } from '@/im/contents';
import type { JsonMap } from '@/im/contents/json';
import type { RecvPacket } from '../wire/packets';
import { ChannelDao } from './ChannelDao';
import { ConversationDao } from './ConversationDao';
import { ConversationSync } from './ConversationSync';
import { History, type HistoryPage, type HistoryRequest } from './History';
import { Arrivals, Inbox } from './Inbox';
import { MessageDao, type SendResult } from './MessageDao';
import { extraFromServer } from './messageFromServer';
import { OutgoingMessages } from './OutgoingMessages';
import { PackedHistories } from './PackedHistories';
import type {
  ChannelChange,
  ChannelKey,
  ChannelRecord,
  ConversationItem,
  ExtraChange,
  MessageChange,
  MessageChanges,
  MessageRecord,
  MessageSearchHit,
  ReactionRecord,
  UnsentChats,
} from './records';
import { SearchDao } from './SearchDao';
import type { SqlHandle } from './SqlHandle';
import { SyncProgress } from './SyncProgress';

const UNPACKING_MS = 50;

/**
 * The message database of one account. Other code calls the public methods through a `StorePort`, which runs
 * each call as a transaction.
 */
export class ImStore {
  private readonly messages: MessageDao;
  private readonly conversations: ConversationDao;
  private readonly channels: ChannelDao;
  private readonly packed: PackedHistories;
  private readonly syncProgress: SyncProgress;
  private readonly history: History;
  private readonly inbox: Inbox;
  private readonly conversationSync: ConversationSync;
  private readonly outgoing: OutgoingMessages;
  private readonly searches: SearchDao;

  constructor(db: SqlHandle, uid: string) {
    this.messages = new MessageDao(db);
    this.conversations = new ConversationDao(db, this.messages, uid);
    this.channels = new ChannelDao(db);
    this.packed = new PackedHistories(db);
    this.syncProgress = new SyncProgress(db);
    this.history = new History(db, this.messages);
    this.inbox = new Inbox(uid, this.messages, this.conversations, this.packed, this.syncProgress);
    this.conversationSync = new ConversationSync(
      uid,
      this.inbox,
      this.messages,
      this.conversations,
      this.channels,
      this.packed,
      this.syncProgress,
    );
    this.outgoing = new OutgoingMessages(this.messages, this.conversations, this.channels);
    this.searches = new SearchDao(db, this.channels);
  }

  // Messages from the server

  receive(packets: readonly RecvPacket[]): Arrivals {
    return this.inbox.receive(packets);
  }

  /**
   * Returns the key that tells the server which messages were already synced. Messages that have arrived live
   * aren't included, because there may be gaps between them. The server sends those messages again.
   */
  getSyncKey(): string {
    return this.syncProgress.syncKey();
  }

  /**
   * Stores everything that the chat list, the badges and the settings need. The first sync also contains the
   * histories of all chats, which `unpackHistories` stores later. `syncKey` is the key that was sent to the
   * server. Throws if the database was damaged and replaced since the request. The caller then repeats the
   * sync.
   */
  saveConversationSync(infos: readonly ConversationInfo[], syncKey = ''): Arrivals {
    return this.conversationSync.save(infos, syncKey);
  }

  /**
   * Stores some of the histories from the first sync. Stops after a short time, so that other calls can run.
   * Returns false once all histories are stored.
   */
  unpackHistories(): boolean {
    const end = performance.now() + UNPACKING_MS;
    for (let channel = this.packed.next(); channel; channel = this.packed.next()) {
      this.inbox.unpackHistory(channel);
      if (performance.now() > end) return true;
    }
    return false;
  }

  /** Stores messages from the server. Returns those that the phone had marked as unsent. */
  saveHistory(infos: readonly MessageInfo[]): MessageRecord[] {
    const arrivals = new Arrivals();
    this.inbox.saveMessages(infos, arrivals);
    return arrivals.accepted;
  }

  /**
   * Returns the version of the last known change to the channel's messages. The next sync fetches only later
   * changes.
   */
  getMaxExtraVersion(channel: ChannelKey): number {
    return this.messages.extras.maxVersion(channel);
  }

  saveExtraSync(extras: readonly MessageExtra[], channel: ChannelKey): MessageChanges {
    const changes = extras.map((extra) => ({
      ...extraFromServer(extra, channel),
      extraVersion: Number(extra.version),
    }));
    return this.saveMessageExtras(changes);
  }

  // Messages from the user

  storeOutgoing(message: MessageRecord, wasDraft = false): ReturnType<OutgoingMessages['add']> {
    return this.outgoing.add(message, wasDraft);
  }

  saveSendResult(result: SendResult & ChannelKey): MessageChange | undefined {
    return this.outgoing.saveResult(result);
  }

  startResend(clientMsgNo: string, timestamp: number): MessageChange | undefined {
    return this.outgoing.startResend(clientMsgNo, timestamp);
  }

  /**
   * Marks unsent messages as failed if they are older than `before`, a time in seconds. Returns the other
   * unsent messages.
   */
  failUnsent(before: number): MessageRecord[] {
    return this.outgoing.failUnsent(before);
  }

  reopenRefused(channel: ChannelKey): MessageChanges {
    return this.outgoing.reopenRefused(channel);
  }

  getUnsentChats(): UnsentChats {
    return this.outgoing.getUnsentChats();
  }

  addUnsentChats(unsent: UnsentChats): void {
    this.outgoing.addUnsentChats(unsent);
  }

  // Messages

  getHistoryPage(request: HistoryRequest): HistoryPage {
    this.inbox.unpackHistory(request);
    return this.history.page(request);
  }

  getMessage(clientMsgNo: string): MessageRecord | undefined {
    return this.messages.byClientMsgNo(clientMsgNo);
  }

  getMaxMessageSeq(channel: ChannelKey): number {
    return this.messages.maxSeq(channel);
  }

  updateContent(clientMsgNo: string, content: MessageContent): MessageRecord | undefined {
    return this.messages.saveContent(clientMsgNo, content)
      ? this.messages.byClientMsgNo(clientMsgNo)
      : undefined;
  }

  saveMessageExtras(changes: readonly ExtraChange[]): MessageChanges {
    const channels = new Map(changes.map((change) => [change.channelId, change]));
    for (const { channelId, channelType } of channels.values()) {
      if (channelId && channelType) this.inbox.unpackHistory({ channelId, channelType });
    }
    const withNewUnreadCount = this.inbox.saveExtras(changes);
    const messages = this.messages.byMessageIds(changes.map((change) => change.messageId));
    const withNewLastMessage: ConversationItem[] = [];
    for (const { clientMsgNo, extra } of messages) {
      const deletion = extra.isMutualDeleted ? this.deleteMessage(clientMsgNo) : undefined;
      if (deletion?.conversation) withNewLastMessage.push(deletion.conversation);
    }
    const withChangedLastMessage = this.conversations.findByLastMessage(messages);
    return {
      messages,
      conversations: [...withNewUnreadCount, ...withNewLastMessage, ...withChangedLastMessage],
    };
  }

  saveReactions(reactions: readonly ReactionRecord[]): void {
    this.messages.reactions.save(reactions);
  }

  /** Deletes a message from this phone. Returns the conversation if its last message has changed. */
  deleteMessage(clientMsgNo: string): { isDeleted: boolean; conversation?: ConversationItem } {
    if (!this.messages.hide(clientMsgNo)) return { isDeleted: false };
    const message = this.messages.byClientMsgNo(clientMsgNo)!;
    const [conversation] = this.conversations.findByLastMessage([message]);
    return { isDeleted: true, conversation: conversation && this.conversations.updateLastMessage(message) };
  }

  restoreMessage(clientMsgNo: string): MessageChange | undefined {
    if (!this.messages.restore(clientMsgNo)) return undefined;
    const message = this.messages.byClientMsgNo(clientMsgNo)!;
    return { message, conversation: this.conversations.refreshLastMessage(message) };
  }

  /** Hides all messages up to the sequence number `newestSeq`, and all unsent messages. */
  clearChannelMessages(
    channel: ChannelKey,
    newestSeq = Number.MAX_SAFE_INTEGER,
  ): { isCleared: boolean; conversation?: ConversationItem } {
    this.inbox.unpackHistory(channel);
    const isCleared = this.messages.clear(channel, newestSeq);
    this.conversations.clearUnreadUpTo(channel, newestSeq);
    return { isCleared, conversation: this.conversations.getItem(channel) };
  }

  search(keyword: string): MessageSearchHit[] {
    return this.searches.find(keyword);
  }

  // Conversations

  getConversations(): ConversationItem[] {
    return this.conversations.getItems();
  }

  getConversation(channel: ChannelKey): ConversationItem | undefined {
    return this.conversations.getItem(channel);
  }

  getUnreadCount(except: readonly ChannelKey[] = []): number {
    return this.conversations.totalUnread(except);
  }

  /**
   * Marks the chat as read. With `newestRow`, messages that were stored after that row stay unread. Returns
   * the conversation if its unread count has changed.
   */
  clearUnread(channel: ChannelKey, newestRow = Number.MAX_SAFE_INTEGER): ConversationItem | undefined {
    return this.conversations.clearUnread(channel, newestRow);
  }

  clearAllUnread(): boolean {
    return this.conversations.clearAllUnread();
  }

  deleteConversation(channel: ChannelKey): boolean {
    return this.conversations.delete(channel);
  }

  // Channels

  getChannel(channel: ChannelKey): ChannelRecord | undefined {
    return this.channels.get(channel);
  }

  saveChannels(changes: readonly ChannelChange[]): ChannelRecord[] {
    return changes.map((change) => this.channels.save(change));
  }

  updateChannelExtra(channel: ChannelKey, changes: JsonMap): ChannelRecord | undefined {
    return this.channels.updateExtra(channel, changes);
  }
}

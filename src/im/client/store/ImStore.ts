import type { ConversationInfo, MessageExtra, MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import type { MessageContent } from '@/im/contents';
import type { JsonMap } from '@/im/contents/json';
import type { RecvPacket } from '../wire/packets';
import { ChannelDao } from './ChannelDao';
import { ConversationDao, NOTHING_UNREAD } from './ConversationDao';
import { History, type HistoryPage, type HistoryRequest } from './History';
import { Arrivals, Inbox } from './Inbox';
import { MessageDao, type SendResult } from './MessageDao';
import { extraFromServer } from './messageFromServer';
import { PackedHistories } from './PackedHistories';
import {
  type ChannelChange,
  type ChannelKey,
  type ChannelRecord,
  type ConversationItem,
  type ExtraChange,
  type MessageRecord,
  type MessageSearchHit,
  MessageStatus,
  MIN_SENDING_ORDER_SEQ,
  type ReactionRecord,
  type UnsentChats,
} from './records';
import { SearchDao } from './SearchDao';
import type { SqlHandle } from './SqlHandle';
import { IN_CHANNEL } from './tables';

const UNPACKING_MS = 50;

/** Changed messages, and the conversations that show one of them as their last message. */
export interface MessageChanges {
  messages: MessageRecord[];
  conversations: ConversationItem[];
}

/** The message database of one account. Each public method runs as one transaction. */
export class ImStore {
  private readonly messages: MessageDao;
  private readonly conversations: ConversationDao;
  private readonly channels: ChannelDao;
  private readonly packed: PackedHistories;
  private readonly history: History;
  private readonly inbox: Inbox;
  private readonly searches: SearchDao;

  constructor(
    private readonly db: SqlHandle,
    private readonly uid: string,
  ) {
    this.messages = new MessageDao(db);
    this.conversations = new ConversationDao(db, this.messages);
    this.channels = new ChannelDao(db);
    this.packed = new PackedHistories(db);
    this.history = new History(this.messages);
    this.inbox = new Inbox(uid, this.messages, this.conversations, this.channels, this.packed);
    this.searches = new SearchDao(db, this.channels);
  }

  // Messages from the server

  receive(packets: readonly RecvPacket[]): Arrivals {
    return this.inbox.receive(packets);
  }

  /**
   * Tells the server from which message on each chat must be synced. Messages that have arrived live since
   * the last sync are sent again, because others between them may be missing.
   */
  getSyncKey(): string {
    return this.conversations.syncKey();
  }

  /**
   * Stores everything that the chat list, the badges and the settings need. The first sync also brings the
   * histories of all chats: call `unpackHistories` to store them.
   */
  saveConversationSync(infos: readonly ConversationInfo[]): Arrivals {
    return this.inbox.saveConversations(infos);
  }

  /** Stores histories for a short time, so that other calls can run. Returns false if none is left. */
  unpackHistories(): boolean {
    const end = performance.now() + UNPACKING_MS;
    for (let channel = this.packed.next(); channel; channel = this.packed.next()) {
      if (performance.now() > end) return true;
      this.inbox.unpackHistory(channel);
    }
    return false;
  }

  /** Returns the user's own messages that the phone had marked as unsent, although the server has them. */
  saveHistory(infos: readonly MessageInfo[]): MessageRecord[] {
    const arrivals = new Arrivals();
    this.inbox.saveMessages(infos, arrivals);
    return arrivals.accepted;
  }

  /** The version of the last known change to the channel's messages. The server sends all later changes. */
  getMaxExtraVersion({ channelId, channelType }: ChannelKey): number {
    const sql = `SELECT max(extra_version) FROM message_extra WHERE ${IN_CHANNEL}`;
    return this.messages.queryNumber(sql, [channelId, channelType]);
  }

  saveExtraSync(extras: readonly MessageExtra[], channel: ChannelKey): MessageChanges {
    const changes = extras.map((extra) => ({
      ...extraFromServer(extra, channel),
      extraVersion: Number(extra.version),
    }));
    return this.saveMessageExtras(changes);
  }

  // Sending

  /** Adds a message at the end of its chat, before it is sent. With `wasDraft`, deletes the chat's draft. */
  storeOutgoing(
    message: MessageRecord,
    wasDraft = false,
  ): {
    assigned: Pick<MessageRecord, 'clientSeq' | 'orderSeq'>;
    conversation?: ConversationItem;
  } {
    const orderSeq = this.messages.nextOrderSeq(message, true);
    const clientSeq = this.messages.insert({ ...message, orderSeq });
    if (clientSeq === undefined) throw new Error('Message was not persisted');
    if (wasDraft && this.channels.get(message)?.extra?.draftText) {
      this.updateChannelExtra(message, { draftText: null });
    }
    return { assigned: { clientSeq, orderSeq }, conversation: this.conversations.updateLastMessage(message) };
  }

  /**
   * Returns the updated message, and its conversation if that shows the message. Undefined if the message was
   * marked as sent before.
   */
  saveSendResult(
    result: SendResult & ChannelKey,
  ): { message: MessageRecord; conversation?: ConversationItem } | undefined {
    const needsNewPosition = result.orderSeq > MIN_SENDING_ORDER_SEQ;
    const orderSeq = needsNewPosition ? this.messages.nextOrderSeq(result) : result.orderSeq;
    if (!this.messages.saveResult({ ...result, orderSeq })) return undefined;
    const message = this.messages.byClientMsgNo(result.clientMsgNo)!;
    const before = this.conversations.get(result);
    if (!before || before.isDeleted) return { message };
    const conversation = this.conversations.updateLastMessage(result);
    const isShown = [before.lastClientMsgNo, conversation?.lastClientMsgNo].includes(result.clientMsgNo);
    return { message, conversation: isShown ? conversation : undefined };
  }

  /**
   * Moves a failed message to the end of its chat, as if it were written now. Undefined if it no longer
   * exists. The time is in seconds.
   */
  startResend(
    clientMsgNo: string,
    timestamp: number,
  ): { message: MessageRecord; conversation?: ConversationItem } | undefined {
    const message = this.messages.byClientMsgNo(clientMsgNo);
    if (!message || message.status === MessageStatus.sent) return message && { message };
    const orderSeq = this.messages.nextOrderSeq(message, true);
    const sending = { ...message, orderSeq, timestamp, status: MessageStatus.sending };
    this.messages.saveResult(sending);
    return { message: sending, conversation: this.conversations.updateLastMessage(message) };
  }

  /**
   * Marks unsent messages as failed if they were written before this time, in seconds. Returns the other
   * unsent messages, oldest first.
   */
  failUnsent(before: number): MessageRecord[] {
    const unsent = this.messages.sending();
    for (const message of unsent) {
      if (message.timestamp < before) this.saveSendResult({ ...message, status: MessageStatus.failed });
    }
    return unsent.filter(({ timestamp }) => timestamp >= before);
  }

  /** Marks refused messages as failed, so that the user can send them again. */
  reopenRefused(channel: ChannelKey): MessageChanges {
    const saved = this.messages
      .refused(channel)
      .flatMap((message) => this.saveSendResult({ ...message, status: MessageStatus.failed }) ?? []);
    return {
      messages: saved.map(({ message }) => message),
      conversations: saved.flatMap(({ conversation }) => conversation ?? []),
    };
  }

  getUnsentChats(): UnsentChats {
    return { messages: this.messages.unsent(), drafts: this.channels.drafts() };
  }

  /** Restores unsent messages and drafts from a database that was deleted at a logout. */
  addUnsentChats({ messages, drafts }: UnsentChats): void {
    for (const draft of drafts) this.channels.save(draft);
    for (const message of messages) {
      const isNew = this.messages.insert({ ...message, clientSeq: 0 }) !== undefined;
      if (isNew) this.conversations.updateLastMessage(message);
    }
  }

  // Messages

  getHistoryPage(request: HistoryRequest): HistoryPage {
    this.inbox.unpackHistory(request);
    return this.history.page(request);
  }

  getMessage(clientMsgNo: string): MessageRecord | undefined {
    return this.messages.byClientMsgNo(clientMsgNo);
  }

  getMaxMessageSeq({ channelId, channelType }: ChannelKey): number {
    return this.messages.queryNumber(`SELECT max(message_seq) FROM message WHERE ${IN_CHANNEL}`, [
      channelId,
      channelType,
    ]);
  }

  updateContent(clientMsgNo: string, content: MessageContent): MessageRecord | undefined {
    return this.messages.saveContent(clientMsgNo, content)
      ? this.messages.byClientMsgNo(clientMsgNo)
      : undefined;
  }

  saveMessageExtras(changes: readonly ExtraChange[]): MessageChanges {
    const channels = new Map(changes.map((change) => [change.channelId, change]));
    for (const { channelId, channelType } of channels.values())
      if (channelId && channelType) this.inbox.unpackHistory({ channelId, channelType });
    const lessUnread = this.inbox.saveExtras(changes);
    const messages = this.messages.byMessageIds(changes.map((change) => change.messageId));
    const deleted = messages.filter((message) => message.extra.isMutualDeleted);
    const movedBack = deleted.flatMap(
      (message) => this.deleteMessage(message.clientMsgNo).conversation ?? [],
    );
    return {
      messages,
      conversations: [...lessUnread, ...movedBack, ...this.conversations.findByLastMessage(messages)],
    };
  }

  saveReactions(reactions: readonly ReactionRecord[]): void {
    this.messages.saveReactions(reactions);
  }

  /** Also returns the conversation with its new last message, if that has changed. */
  deleteMessage(clientMsgNo: string): { isDeleted: boolean; conversation?: ConversationItem } {
    if (!this.messages.hide('client_msg_no = ?', [clientMsgNo])) return { isDeleted: false };
    const message = this.messages.byClientMsgNo(clientMsgNo)!;
    const [conversation] = this.conversations.findByLastMessage([message]);
    return { isDeleted: true, conversation: conversation && this.conversations.updateLastMessage(message) };
  }

  restoreMessage(
    clientMsgNo: string,
  ): { message: MessageRecord; conversation: ConversationItem } | undefined {
    if (!this.messages.restore(clientMsgNo)) return undefined;
    const message = this.messages.byClientMsgNo(clientMsgNo)!;
    return { message, conversation: this.conversations.updateLastMessage(message)! };
  }

  /** Hides all messages up to the number `newestSeq`, and messages that have no number yet. */
  clearChannelMessages(
    channel: ChannelKey,
    newestSeq = Number.MAX_SAFE_INTEGER,
  ): { isCleared: boolean; conversation?: ConversationItem } {
    this.inbox.unpackHistory(channel);
    const { channelId, channelType } = channel;
    const where = `${IN_CHANNEL} AND message_seq <= ?`;
    const isCleared = this.messages.hide(where, [channelId, channelType, newestSeq]);
    return { isCleared, conversation: this.conversations.item(channel) };
  }

  search(keyword: string): MessageSearchHit[] {
    return this.searches.find(keyword);
  }

  // Conversations

  getConversations(): ConversationItem[] {
    return this.conversations.items('conversation.is_deleted = 0');
  }

  getConversation(channel: ChannelKey): ConversationItem | undefined {
    return this.conversations.item(channel);
  }

  /** Leaves out muted, hidden and deleted conversations, and those in `except`. */
  getUnreadCount(except: readonly ChannelKey[] = []): number {
    return this.messages.queryNumber(
      `SELECT sum(unread_count) FROM conversation LEFT JOIN channel USING (channel_id, channel_type)
        WHERE conversation.is_deleted = 0 AND ifnull(channel.mute, 0) = 0
          AND ifnull(iif(json_valid(channel.extra), channel.extra ->> 'hide', ''), '') <> last_client_msg_no
          AND NOT EXISTS (SELECT 1 FROM json_each(?)
            WHERE value ->> 'channelId' = channel_id AND value ->> 'channelType' = channel_type)`,
      [JSON.stringify(except)],
    );
  }

  /**
   * Marks the chat as read. With `newestRow`, only the messages that were stored up to that row. Returns the
   * conversation if its unread count has changed.
   */
  clearUnread(channel: ChannelKey, newestRow = Number.MAX_SAFE_INTEGER): ConversationItem | undefined {
    const inChannel = [channel.channelId, channel.channelType];
    const later = `SELECT count(*) FROM message WHERE ${IN_CHANNEL} AND from_uid <> ? AND is_deleted = 0
      AND message_seq > (SELECT ifnull(max(message_seq), 0) FROM message WHERE ${IN_CHANNEL} AND client_seq <= ?)`;
    const left = this.messages.queryNumber(later, [...inChannel, this.uid, ...inChannel, newestRow]);
    const sql = `UPDATE conversation SET unread_count = ?1, extra = '' WHERE unread_count > ?1 AND ${IN_CHANNEL}`;
    const changed = this.db.run(sql, [left, ...inChannel]);
    return changed > 0 ? this.conversations.item(channel) : undefined;
  }

  clearAllUnread(): boolean {
    return this.db.run(`UPDATE conversation SET ${NOTHING_UNREAD} WHERE unread_count > 0`) > 0;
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

  /** Deletes values that are null. */
  updateChannelExtra(channel: ChannelKey, changes: JsonMap): ChannelRecord | undefined {
    const stored = this.channels.get(channel);
    if (!stored) return undefined;
    const values = Object.entries({ ...stored.extra, ...changes }).filter(([, value]) => value !== null);
    return this.channels.save({ ...stored, extra: values.length > 0 ? Object.fromEntries(values) : null });
  }
}

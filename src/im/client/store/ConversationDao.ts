import type { MessageDao } from './MessageDao';
import {
  type ChannelKey,
  ChannelType,
  type ConversationEnd,
  type ConversationItem,
  type ConversationRecord,
  type MessageRecord,
} from './records';
import type { SqlHandle, SqlValue } from './SqlHandle';
import { channelColumns, conversationColumns, IN_CHANNEL, IN_LIST } from './tables';

const IS_CHANNEL = 'conversation.channel_id = ? AND conversation.channel_type = ?';
/** Sets the columns of a read conversation. `extra` only matters if there are unread messages. */
const NOTHING_UNREAD = `unread_count = 0, extra = ''`;

export class ConversationDao {
  constructor(
    private readonly db: SqlHandle,
    private readonly messages: MessageDao,
    /** The signed-in user, whose own messages are never unread. */
    private readonly uid: string,
  ) {}

  /** Returns conversations with everything that a row of the chat list shows. */
  items(where: string, args: readonly SqlValue[] = []): ConversationItem[] {
    const rows = this.db.all(
      `SELECT ${conversationColumns.list},${channelColumns.list} FROM conversation
        LEFT JOIN channel ON channel.channel_id = conversation.channel_id
          AND channel.channel_type = conversation.channel_type
        WHERE ${where} ORDER BY last_msg_timestamp DESC`,
      args,
    );
    const items = rows.map((row) => {
      const conversation = conversationColumns.read(row);
      const { channelId, channelType } = conversation;
      const channel = channelColumns.read(row, conversationColumns.count);
      return { ...conversation, channel: { ...channel, channelId, channelType } };
    });
    const lastMessages = this.messages.byClientMsgNos(items.map((item) => item.lastClientMsgNo));
    const byNumber = new Map(lastMessages.map((message) => [message.clientMsgNo, message]));
    return items.map((item) => {
      const lastMessage = byNumber.get(item.lastClientMsgNo);
      return lastMessage && !lastMessage.isDeleted ? { ...item, lastMessage } : item;
    });
  }

  item({ channelId, channelType }: ChannelKey): ConversationItem | undefined {
    return this.items(IS_CHANNEL, [channelId, channelType])[0];
  }

  /** Returns the visible conversations whose last message is one of these messages. */
  findByLastMessage(messages: readonly MessageRecord[]): ConversationItem[] {
    const numbers = JSON.stringify(messages.map((message) => message.clientMsgNo));
    const where = `conversation.is_deleted = 0 AND last_client_msg_no ${IN_LIST}`;
    return this.items(where, [numbers]);
  }

  get({ channelId, channelType }: ChannelKey): ConversationRecord | undefined {
    const sql = `SELECT ${conversationColumns.list} FROM conversation WHERE ${IS_CHANNEL}`;
    const [row] = this.db.all(sql, [channelId, channelType]);
    return row && conversationColumns.read(row);
  }

  /**
   * Shows the last message of a chat in the chat list, and adds `unread` to the unread count. If the
   * conversation was deleted, it reappears.
   */
  updateLastMessage(channel: ChannelKey, unread = 0): ConversationItem | undefined {
    const message = this.messages.newest(channel);
    if (!message) return this.item(channel);
    // If the last message is still being sent, messages from other people may have arrived in the meantime.
    const numbered = message.messageSeq > 0 ? message : this.messages.newestNumbered(channel);
    const conversation: ConversationRecord = {
      ...conversationColumns.empty,
      ...parentOf(message),
      channelId: message.channelId,
      channelType: message.channelType,
      lastClientMsgNo: message.clientMsgNo,
      lastMsgTimestamp: Math.max(message.timestamp, numbered?.timestamp ?? 0),
      lastMsgSeq: numbered?.messageSeq ?? 0,
      unreadCount: unread,
    };
    this.db.run(
      `INSERT ${conversationColumns.insert} ON CONFLICT (channel_id, channel_type) DO UPDATE SET
        last_client_msg_no = excluded.last_client_msg_no, last_msg_timestamp = excluded.last_msg_timestamp,
        last_msg_seq = excluded.last_msg_seq, unread_count = unread_count + excluded.unread_count, is_deleted = 0`,
      conversationColumns.values(conversation),
    );
    return this.item(channel);
  }

  /**
   * Reduces the unread count if a recalled message was unread. Returns the conversation if its count has
   * changed.
   */
  uncountRecalled(message: MessageRecord): ConversationItem | undefined {
    const conversation = this.get(message);
    if (!conversation) return undefined;
    const { unreadCount, extra } = conversation;
    const uncounted = extra && message.messageSeq <= extra.uncountedTo ? extra.uncounted : 0;
    // The unread messages are always the newest ones.
    const newerCount = this.countFromOthers(message, 'order_seq', message.orderSeq);
    const wasRead = newerCount >= unreadCount + uncounted;
    if (wasRead) return undefined;
    if (extra && uncounted > 0) {
      this.save({ ...conversation, extra: { ...extra, uncounted: uncounted - 1 } });
      return undefined;
    }
    this.save({ ...conversation, unreadCount: unreadCount - 1 });
    return this.item(message);
  }

  /** Counts unread messages, except in muted, hidden and deleted conversations and in those in `except`. */
  totalUnread(except: readonly ChannelKey[]): number {
    return this.db.queryNumber(
      `SELECT sum(unread_count) FROM conversation LEFT JOIN channel USING (channel_id, channel_type)
        WHERE conversation.is_deleted = 0 AND ifnull(channel.mute, 0) = 0
          AND ifnull(iif(json_valid(channel.extra), channel.extra ->> 'hide', ''), '') <> last_client_msg_no
          AND NOT EXISTS (SELECT 1 FROM json_each(?)
            WHERE value ->> 'channelId' = channel_id AND value ->> 'channelType' = channel_type)`,
      [JSON.stringify(except)],
    );
  }

  /** Marks the messages up to this row as read. Returns the conversation if its unread count has changed. */
  clearUnread(channel: ChannelKey, newestRow: number): ConversationItem | undefined {
    const inChannel = [channel.channelId, channel.channelType];
    const later = `SELECT count(*) FROM message WHERE ${IN_CHANNEL} AND from_uid <> ? AND is_deleted = 0
      AND message_seq > (SELECT ifnull(max(message_seq), 0) FROM message WHERE ${IN_CHANNEL} AND client_seq <= ?)`;
    const left = this.db.queryNumber(later, [...inChannel, this.uid, ...inChannel, newestRow]);
    const sql = `UPDATE conversation SET unread_count = ?1, extra = '' WHERE unread_count > ?1 AND ${IN_CHANNEL}`;
    const changed = this.db.run(sql, [left, ...inChannel]);
    return changed > 0 ? this.item(channel) : undefined;
  }

  clearAllUnread(): boolean {
    return this.db.run(`UPDATE conversation SET ${NOTHING_UNREAD} WHERE unread_count > 0`) > 0;
  }

  /** Deletes a conversation. Also marks its messages as read, because the user can't open it any more. */
  delete({ channelId, channelType }: ChannelKey): boolean {
    const sql = `UPDATE conversation SET is_deleted = 1, ${NOTHING_UNREAD} WHERE is_deleted = 0 AND ${IS_CHANNEL}`;
    return this.db.run(sql, [channelId, channelType]) > 0;
  }

  /**
   * Returns the key that tells the server which messages the phone has. It contains the last synced message
   * of each chat. Chats that have begun since the last sync are included with a 0, because the server reports
   * clearings on other devices only for chats in the key. Before the first sync, the key is empty, so that
   * the server sends everything.
   */
  syncKey(): string {
    const [[key] = []] = this.db.all(
      `SELECT group_concat(channel_id || ':' || channel_type || ':' || ifnull(synced.message_seq, 0), '|')
        FROM conversation LEFT JOIN synced USING (channel_id, channel_type)
        WHERE is_deleted = 0 AND EXISTS (SELECT 1 FROM synced)`,
    );
    return String(key ?? '');
  }

  /** Whether the phone has all of the chat's messages since the last sync. */
  isComplete({ channelId, channelType, lastMsgSeq }: ConversationEnd): boolean {
    const channel = [channelId, channelType];
    const synced = `SELECT message_seq FROM synced WHERE ${IN_CHANNEL}`;
    const here = `SELECT count(DISTINCT message_seq) FROM message WHERE ${IN_CHANNEL} AND message_seq > ? AND message_seq <= ?`;
    const since = this.db.queryNumber(synced, channel);
    return this.db.queryNumber(here, [...channel, since, lastMsgSeq]) >= lastMsgSeq - since;
  }

  /** Counts unread messages that have arrived live after the server had written its reply. */
  countUnreadAfter({ lastMsgSeq }: ConversationEnd, stored: ConversationRecord): number {
    if (stored.lastMsgSeq <= lastMsgSeq) return 0;
    return Math.min(this.countFromOthers(stored, 'message_seq', lastMsgSeq), stored.unreadCount);
  }

  /** Counts messages from other people that come after this number and are neither deleted nor recalled. */
  private countFromOthers(channel: ChannelKey, column: 'order_seq' | 'message_seq', after: number): number {
    return this.db.queryNumber(
      `SELECT count(*) FROM message LEFT JOIN message_extra USING (message_id)
        WHERE message.channel_id = ? AND message.channel_type = ?
          AND from_uid <> ? AND ${column} > ? AND is_deleted = 0 AND ifnull(revoke, 0) = 0`,
      [channel.channelId, channel.channelType, this.uid, after],
    );
  }

  hasSynced(): boolean {
    return this.db.queryNumber('SELECT EXISTS (SELECT 1 FROM synced)') === 1;
  }

  /** Marks the first sync as done, even if the account has no chats yet. */
  finishSync(): void {
    this.saveSyncedSeq({ channelId: '', channelType: 0, lastMsgSeq: 0 });
  }

  saveSyncedSeq({ channelId, channelType, lastMsgSeq }: ConversationEnd): void {
    const sql = 'REPLACE INTO synced (channel_id, channel_type, message_seq) VALUES (?, ?, ?)';
    this.db.run(sql, [channelId, channelType, lastMsgSeq]);
  }

  save(conversation: ConversationRecord): void {
    this.db.run(`REPLACE ${conversationColumns.insert}`, conversationColumns.values(conversation));
  }
}

/** The channel id of a community's topic consists of the community's id, "@" and the topic's own id. */
export function parentOf({ channelId, channelType }: ChannelKey) {
  if (channelType !== ChannelType.communityTopic || !channelId.includes('@')) return {};
  return { parentChannelId: channelId.split('@')[0]!, parentChannelType: ChannelType.community };
}

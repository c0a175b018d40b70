import type { MessageDao } from './MessageDao';
import {
  type ChannelKey,
  type ConversationEnd,
  type ConversationItem,
  type ConversationRecord,
  type MessageRecord,
  parentOf,
} from './records';
import type { SqlHandle, SqlRow, SqlValue } from './SqlHandle';
import { channelColumns, conversationColumns, IN_CHANNEL, IN_LIST } from './tables';
import { subtractRecalled } from './unreadCount';

/**
 * Sets `extra` to null, which is stored as an empty string. `extra` corrects the unread count, so it is no
 * longer needed once the user has read the conversation.
 */
const CLEAR_EXTRA = `extra = ''`;

/**
 * Stores the conversations: one for each chat in the chat list. A `ConversationRecord` is the stored row, and
 * a `ConversationItem` also contains the channel and the last message.
 */
export class ConversationDao {
  constructor(
    private readonly db: SqlHandle,
    private readonly messages: MessageDao,
    /** The signed-in user, whose own messages are never unread. */
    private readonly uid: string,
  ) {}

  /** Returns all conversations that aren't deleted, newest first. */
  getItems(): ConversationItem[] {
    return this.selectItems('conversation.is_deleted = 0');
  }

  getItem({ channelId, channelType }: ChannelKey): ConversationItem | undefined {
    const inChannel = 'conversation.channel_id = ? AND conversation.channel_type = ?';
    return this.selectItems(inChannel, [channelId, channelType])[0];
  }

  /** Returns the visible conversations whose last message is one of these messages. */
  findByLastMessage(messages: readonly MessageRecord[]): ConversationItem[] {
    const numbers = JSON.stringify(messages.map((message) => message.clientMsgNo));
    return this.selectItems(`conversation.is_deleted = 0 AND last_client_msg_no ${IN_LIST}`, [numbers]);
  }

  get({ channelId, channelType }: ChannelKey): ConversationRecord | undefined {
    const [row] = this.db.all(`SELECT ${conversationColumns.list} FROM conversation WHERE ${IN_CHANNEL}`, [
      channelId,
      channelType,
    ]);
    return row && conversationColumns.read(row);
  }

  save(conversation: ConversationRecord): void {
    this.db.run(`REPLACE ${conversationColumns.insert}`, conversationColumns.values(conversation));
  }

  /**
   * Shows the last message of a chat in the chat list, and adds `newUnread` to the unread count. If the
   * conversation was deleted, it reappears.
   */
  updateLastMessage(channel: ChannelKey, newUnread = 0): ConversationItem | undefined {
    const message = this.messages.newest(channel);
    if (!message) return this.getItem(channel);
    // A message that is being sent has no sequence number yet, so use the newest message that has one.
    const numbered = message.messageSeq > 0 ? message : this.messages.newestNumbered(channel);
    const conversation: ConversationRecord = {
      ...conversationColumns.empty,
      ...parentOf(message),
      channelId: message.channelId,
      channelType: message.channelType,
      lastClientMsgNo: message.clientMsgNo,
      lastMsgTimestamp: Math.max(message.timestamp, numbered?.timestamp ?? 0),
      lastMsgSeq: numbered?.messageSeq ?? 0,
      unreadCount: newUnread,
    };
    this.db.run(
      `INSERT ${conversationColumns.insert}
        ON CONFLICT (channel_id, channel_type) DO UPDATE SET
          last_client_msg_no = excluded.last_client_msg_no,
          last_msg_timestamp = excluded.last_msg_timestamp,
          last_msg_seq = excluded.last_msg_seq,
          unread_count = unread_count + excluded.unread_count,
          is_deleted = 0`,
      conversationColumns.values(conversation),
    );
    return this.getItem(channel);
  }

  /**
   * Updates the last message after a change to older messages. Unlike a new message, such a change doesn't bring
   * back a deleted conversation.
   */
  refreshLastMessage(channel: ChannelKey): ConversationItem | undefined {
    const conversation = this.get(channel);
    return conversation && !conversation.isDeleted ? this.updateLastMessage(channel) : undefined;
  }

  /** Deletes a conversation. Also marks its messages as read, because the user can no longer open it. */
  delete({ channelId, channelType }: ChannelKey): boolean {
    const changedRows = this.db.run(
      `UPDATE conversation SET is_deleted = 1, unread_count = 0, ${CLEAR_EXTRA}
        WHERE is_deleted = 0 AND ${IN_CHANNEL}`,
      [channelId, channelType],
    );
    return changedRows > 0;
  }

  // Unread messages

  /**
   * Counts the unread messages of all conversations, except muted, hidden and deleted ones, and those in
   * `except`. A conversation is hidden as long as its last message is the one in the channel's `extra.hide`.
   */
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
    const readSeq = this.db.queryNumber(
      `SELECT max(message_seq) FROM message WHERE ${IN_CHANNEL} AND client_seq <= ?`,
      [channel.channelId, channel.channelType, newestRow],
    );
    return this.clearUnreadUpTo(channel, readSeq);
  }

  /** Like `clearUnread`, but for the messages up to this sequence number. */
  clearUnreadUpTo(channel: ChannelKey, readSeq: number): ConversationItem | undefined {
    const { channelId, channelType } = channel;
    const newerCount = this.countFromOthers(channel, readSeq);
    const changedRows = this.db.run(
      `UPDATE conversation SET unread_count = ?3, ${CLEAR_EXTRA}
        WHERE channel_id = ?1 AND channel_type = ?2 AND unread_count > ?3`,
      [channelId, channelType, newerCount],
    );
    return changedRows > 0 ? this.getItem(channel) : undefined;
  }

  clearAllUnread(): boolean {
    return this.db.run(`UPDATE conversation SET unread_count = 0, ${CLEAR_EXTRA} WHERE unread_count > 0`) > 0;
  }

  /**
   * Reduces the unread count if a recalled message was unread. Returns the conversation if its count has
   * changed.
   */
  subtractRecalled(message: MessageRecord): ConversationItem | undefined {
    const conversation = this.get(message);
    if (!conversation) return undefined;
    const newerCount = this.countFromOthers(message, message.messageSeq);
    const changed = subtractRecalled(conversation, message.messageSeq, newerCount);
    this.save(changed);
    return changed.unreadCount < conversation.unreadCount ? this.getItem(message) : undefined;
  }

  /** Counts the unread messages that are newer than the server's reply to a sync. */
  countUnreadAfter({ lastMsgSeq }: ConversationEnd, stored: ConversationRecord): number {
    if (stored.lastMsgSeq <= lastMsgSeq) return 0;
    return Math.min(this.countFromOthers(stored, lastMsgSeq), stored.unreadCount);
  }

  /**
   * Counts the messages from other people after this sequence number. Deleted and recalled messages are never
   * unread, so they don't count.
   */
  private countFromOthers({ channelId, channelType }: ChannelKey, messageSeq: number): number {
    return this.db.queryNumber(
      `SELECT count(*) FROM message LEFT JOIN message_extra USING (message_id)
        WHERE message.channel_id = ? AND message.channel_type = ?
          AND from_uid <> ? AND message_seq > ? AND is_deleted = 0 AND ifnull(revoke, 0) = 0`,
      [channelId, channelType, this.uid, messageSeq],
    );
  }

  /** `condition` is the SQL of the WHERE clause. */
  private selectItems(condition: string, args: readonly SqlValue[] = []): ConversationItem[] {
    const rows = this.db.all(
      `SELECT ${conversationColumns.list}, ${channelColumns.list} FROM conversation
        LEFT JOIN channel ON channel.channel_id = conversation.channel_id
          AND channel.channel_type = conversation.channel_type
        WHERE ${condition} ORDER BY last_msg_timestamp DESC`,
      args,
    );
    return this.withLastMessages(rows.map(readItem));
  }

  private withLastMessages(items: readonly ConversationItem[]): ConversationItem[] {
    const messages = this.messages.byClientMsgNos(items.map((item) => item.lastClientMsgNo));
    const byNumber = new Map(messages.map((message) => [message.clientMsgNo, message]));
    return items.map((item) => {
      const lastMessage = byNumber.get(item.lastClientMsgNo);
      return lastMessage && !lastMessage.isDeleted ? { ...item, lastMessage } : item;
    });
  }
}

function readItem(row: SqlRow): ConversationItem {
  const conversation = conversationColumns.read(row);
  const { channelId, channelType } = conversation;
  const channel = channelColumns.read(row, conversationColumns.count);
  return { ...conversation, channel: { ...channel, channelId, channelType } };
}

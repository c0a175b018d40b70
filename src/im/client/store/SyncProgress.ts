import type { ChannelKey, ConversationEnd } from './records';
import type { SqlHandle } from './SqlHandle';

/** This row marks the first sync as done, even if the account has no chats. */
const FIRST_SYNC_MARKER: ConversationEnd = { channelId: '', channelType: 0, lastMsgSeq: 0 };

/**
 * Stores the sequence number of each chat's last synced message. Messages that arrive live don't count as
 * synced, because there may be gaps between them.
 */
export class SyncProgress {
  constructor(private readonly db: SqlHandle) {}

  isFirstSyncDone(): boolean {
    return this.db.queryNumber('SELECT EXISTS (SELECT 1 FROM synced)') === 1;
  }

  markFirstSyncDone(): void {
    this.save(FIRST_SYNC_MARKER);
  }

  save({ channelId, channelType, lastMsgSeq }: ConversationEnd): void {
    const sql = 'REPLACE INTO synced (channel_id, channel_type, message_seq) VALUES (?, ?, ?)';
    this.db.run(sql, [channelId, channelType, lastMsgSeq]);
  }

  /**
   * Returns the key that tells the server which messages the phone has. The key lists the sequence number of
   * each chat's last synced message. Chats that haven't been synced yet have the number 0, because the server
   * tells the phone about cleared chats only if the key contains them. Before the first sync, the key is
   * empty, so that the server sends everything.
   */
  syncKey(): string {
    if (!this.isFirstSyncDone()) return '';
    const [[key] = []] = this.db.all(
      `SELECT group_concat(channel_id || ':' || channel_type || ':' || ifnull(synced.message_seq, 0), '|')
        FROM conversation LEFT JOIN synced USING (channel_id, channel_type)
        WHERE is_deleted = 0`,
    );
    return String(key ?? '');
  }

  /** Whether the phone has all messages from the last sync up to `lastMsgSeq`. */
  hasAllMessagesUpTo({ channelId, channelType, lastMsgSeq }: ConversationEnd): boolean {
    const syncedSeq = this.syncedSeq({ channelId, channelType });
    const storedCount = this.db.queryNumber(
      `SELECT count(DISTINCT message_seq) FROM message
        WHERE channel_id = ? AND channel_type = ? AND message_seq > ? AND message_seq <= ?`,
      [channelId, channelType, syncedSeq, lastMsgSeq],
    );
    return storedCount >= lastMsgSeq - syncedSeq;
  }

  /** Returns the sequence number of the chat's last synced message, or 0. */
  private syncedSeq({ channelId, channelType }: ChannelKey): number {
    const sql = 'SELECT message_seq FROM synced WHERE channel_id = ? AND channel_type = ?';
    return this.db.queryNumber(sql, [channelId, channelType]);
  }
}

import type { MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import type { ChannelKey } from './records';
import type { SqlHandle } from './SqlHandle';
import { IN_CHANNEL } from './tables';

/**
 * Stores each chat's history from the first sync as one JSON text. Inserting all messages into the database
 * takes many seconds, so the app does that in the background, and continues after a restart.
 */
export class PackedHistories {
  constructor(private readonly db: SqlHandle) {}

  add({ channelId, channelType }: ChannelKey, messages: readonly MessageInfo[]): void {
    const withoutBigints = (_: string, value: unknown) => (typeof value === 'bigint' ? Number(value) : value);
    const sql = 'REPLACE INTO packed_history (channel_id, channel_type, messages) VALUES (?, ?, ?)';
    this.db.run(sql, [channelId, channelType, JSON.stringify(messages, withoutBigints)]);
  }

  /** Removes and returns the chat's history. Its 64-bit fields are numbers instead of bigints. */
  take({ channelId, channelType }: ChannelKey): MessageInfo[] {
    const sql = `DELETE FROM packed_history WHERE ${IN_CHANNEL} RETURNING messages`;
    const [row] = this.db.all(sql, [channelId, channelType]);
    return row ? JSON.parse(String(row[0])) : [];
  }

  /**
   * Returns the chat with the newest messages. The server sends that chat first, so it is in the first row.
   */
  next(): ChannelKey | undefined {
    const [row] = this.db.all('SELECT channel_id, channel_type FROM packed_history ORDER BY rowid LIMIT 1');
    return row && { channelId: String(row[0]), channelType: Number(row[1]) };
  }
}

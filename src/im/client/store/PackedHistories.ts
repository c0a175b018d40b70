import type { MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import type { ChannelKey } from './records';
import type { SqlHandle } from './SqlHandle';
import { IN_CHANNEL } from './tables';

/**
 * The histories that the first sync brought, as JSON. Storing all of their messages one by one takes many
 * seconds, so a history stays packed until its chat is opened or its turn comes, even across restarts.
 */
export class PackedHistories {
  constructor(private readonly db: SqlHandle) {}

  add({ channelId, channelType }: ChannelKey, messages: readonly MessageInfo[]): void {
    const withoutBigints = (_: string, value: unknown) => (typeof value === 'bigint' ? Number(value) : value);
    const sql = 'REPLACE INTO packed_history (channel_id, channel_type, messages) VALUES (?, ?, ?)';
    this.db.run(sql, [channelId, channelType, JSON.stringify(messages, withoutBigints)]);
  }

  /** Removes and returns the chat's history. JSON has turned its bigints into numbers. */
  take({ channelId, channelType }: ChannelKey): MessageInfo[] {
    const sql = `DELETE FROM packed_history WHERE ${IN_CHANNEL} RETURNING messages`;
    const [row] = this.db.all(sql, [channelId, channelType]);
    return row ? JSON.parse(String(row[0])) : [];
  }

  /** The chat with the newest messages: the server sends it first. */
  next(): ChannelKey | undefined {
    const [row] = this.db.all('SELECT channel_id, channel_type FROM packed_history ORDER BY rowid LIMIT 1');
    return row && { channelId: String(row[0]), channelType: Number(row[1]) };
  }
}

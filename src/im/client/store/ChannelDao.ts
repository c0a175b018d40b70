import type { ChannelChange, ChannelKey, ChannelRecord } from './records';
import type { SqlHandle } from './SqlHandle';
import { channelColumns, IN_CHANNEL } from './tables';

export class ChannelDao {
  constructor(private readonly db: SqlHandle) {}

  get({ channelId, channelType }: ChannelKey): ChannelRecord | undefined {
    const sql = `SELECT ${channelColumns.list} FROM channel WHERE ${IN_CHANNEL}`;
    const [row] = this.db.all(sql, [channelId, channelType]);
    return row && channelColumns.read(row);
  }

  /** Of each chat in which the user has begun to write. */
  drafts(): ChannelChange[] {
    const rows = this.db.all(
      `SELECT channel_id, channel_type, extra ->> 'draftText' FROM channel
        WHERE json_valid(extra) AND extra ->> 'draftText' <> ''`,
      [],
    );
    return rows.map(([channelId, channelType, draftText]) => ({
      channelId: String(channelId),
      channelType: Number(channelType),
      extra: { draftText: String(draftText) },
    }));
  }

  /** Makes the channel if need be. */
  save(change: ChannelChange): ChannelRecord {
    const channel = { ...(this.get(change) ?? channelColumns.empty), ...change };
    this.db.run(`REPLACE ${channelColumns.insert}`, channelColumns.values(channel));
    return channel;
  }
}

import type { JsonMap } from '@/im/contents/json';
import { type ChannelChange, type ChannelKey, type ChannelRecord, ChannelType } from './records';
import type { SqlHandle } from './SqlHandle';
import { channelColumns, IN_CHANNEL } from './tables';

export class ChannelDao {
  constructor(private readonly db: SqlHandle) {}

  get({ channelId, channelType }: ChannelKey): ChannelRecord | undefined {
    const sql = `SELECT ${channelColumns.list} FROM channel WHERE ${IN_CHANNEL}`;
    const [row] = this.db.all(sql, [channelId, channelType]);
    return row && channelColumns.read(row);
  }

  /**
   * Returns the user's groups whose lower-case name matches an SQL pattern, ordered by their last message.
   */
  groupsNamed(pattern: string): ChannelRecord[] {
    const rows = this.db.all(
      `SELECT ${channelColumns.list} FROM channel JOIN conversation USING (channel_id, channel_type)
        WHERE channel_type = ${ChannelType.group} AND conversation.is_deleted = 0
          AND normalize_text(channel_name) LIKE ? ESCAPE '\\'
        ORDER BY last_msg_timestamp DESC`,
      [pattern],
    );
    return rows.map((row) => channelColumns.read(row));
  }

  /** Returns the chats with a draft. Their `extra` contains only the draft, without other local data. */
  drafts(): ChannelChange[] {
    const rows = this.db.all(
      `SELECT ${channelColumns.list} FROM channel WHERE json_valid(extra) AND extra ->> 'draftText' <> ''`,
    );
    return rows.map((row) => {
      const { channelId, channelType, extra } = channelColumns.read(row);
      return {
        channelId,
        channelType,
        extra: { draftText: extra?.draftText, draftQuote: extra?.draftQuote },
      };
    });
  }

  save(change: ChannelChange): ChannelRecord {
    const channel = { ...(this.get(change) ?? channelColumns.empty), ...change };
    this.db.run(`REPLACE ${channelColumns.insert}`, channelColumns.values(channel));
    return channel;
  }

  /**
   * Changes local data of a channel, such as its draft. A value of null deletes the entry. Returns undefined
   * if the channel isn't stored.
   */
  updateExtra(key: ChannelKey, changes: JsonMap): ChannelRecord | undefined {
    const channel = this.get(key);
    if (!channel) return undefined;
    const values = Object.entries({ ...channel.extra, ...changes }).filter(([, value]) => value !== null);
    return this.save({ ...channel, extra: values.length > 0 ? Object.fromEntries(values) : null });
  }
}

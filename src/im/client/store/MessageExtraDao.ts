import type { ChannelKey, ExtraChange, MessageExtraRecord, MessageRecord } from './records';
import type { SqlHandle } from './SqlHandle';
import { extraColumns, IN_CHANNEL, IN_LIST } from './tables';

/** Stores changes to messages that were already sent, such as recalls. */
export class MessageExtraDao {
  constructor(private readonly db: SqlHandle) {}

  save(changes: readonly ExtraChange[]): void {
    const stored = this.byMessageId(changes);
    for (const change of changes) {
      const before = stored.get(change.messageId) ?? extraColumns.empty;
      // `revoker` marks a picture as opened. An older reply that arrives late must not clear it.
      const extra = { ...before, ...change, revoker: change.revoker || before.revoker };
      this.db.run(`REPLACE ${extraColumns.insert}`, extraColumns.values(extra));
    }
  }

  /** Replaces the `extra` of messages from the server with the stored `extra`, which may be newer. */
  mergeInto(messages: readonly MessageRecord[]): MessageRecord[] {
    const stored = this.byMessageId(messages);
    return messages.map((message) => ({ ...message, extra: stored.get(message.messageId) ?? message.extra }));
  }

  /** Returns the version of the last known change to the channel's messages. */
  maxVersion({ channelId, channelType }: ChannelKey): number {
    const sql = `SELECT max(extra_version) FROM message_extra WHERE ${IN_CHANNEL}`;
    return this.db.queryNumber(sql, [channelId, channelType]);
  }

  private byMessageId(messages: readonly { messageId: string }[]): Map<string, MessageExtraRecord> {
    if (messages.length === 0) return new Map();
    const ids = JSON.stringify(messages.map(({ messageId }) => messageId));
    const sql = `SELECT ${extraColumns.list} FROM message_extra WHERE message_id ${IN_LIST}`;
    const extras = this.db.all(sql, [ids]).map((row) => extraColumns.read(row));
    return new Map(extras.map((extra) => [extra.messageId, extra]));
  }
}

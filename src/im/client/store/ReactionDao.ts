/*
 * Stores reactions to messages and reads them back by message id. A removed reaction can stay as a
 * row with `is_deleted` set, which reading skips.
 */
import type { ReactionRecord } from './records';
import type { SqlHandle } from './SqlHandle';
import { IN_LIST, reactionColumns } from './tables';

export class ReactionDao {
  constructor(private readonly db: SqlHandle) {}

  save(reactions: readonly ReactionRecord[]): void {
    for (const reaction of reactions) {
      this.db.run(`REPLACE ${reactionColumns.insert}`, reactionColumns.values(reaction));
    }
  }

  /** Returns the reactions to these messages, newest first. */
  to(messageIds: readonly string[]): ReactionRecord[] {
    if (messageIds.length === 0) return [];
    // The ids are passed as one JSON text, so one parameter is enough for a list of any length.
    const rows = this.db.all(
      `SELECT ${reactionColumns.list} FROM message_reaction
        WHERE message_id ${IN_LIST} AND is_deleted = 0 ORDER BY created_at DESC`,
      [JSON.stringify(messageIds)],
    );
    return rows.map((row) => reactionColumns.read(row));
  }
}

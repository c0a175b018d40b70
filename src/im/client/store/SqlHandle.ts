import type { Database, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { foldLetters } from '@/app/texts/foldLetters';
import { withoutMarkup } from '@/im/contents';

export type SqlValue = string | number | boolean | null;
export type SqlRow = SqlValue[];

/**
 * An open SQLite database. All methods are synchronous, so that no other call can run in the middle of an
 * operation. Prepared statements are cached by their SQL, so pass values as arguments instead of including
 * them in the SQL.
 */
export class SqlHandle {
  private readonly statements = new Map<string, PreparedStatement>();

  constructor(
    private readonly sqlite: Sqlite3Static,
    private readonly database: Database,
  ) {
    database.createFunction('normalize_text', (_, text) => foldLetters(withoutMarkup(String(text))));
  }

  exec(sql: string): void {
    this.database.exec(sql);
  }

  all(sql: string, args: readonly SqlValue[] = []): SqlRow[] {
    const rows: SqlRow[] = [];
    this.use(sql, args, (statement) => {
      while (statement.step()) rows.push(statement.get([]) as SqlRow);
    });
    return rows;
  }

  /** Returns the first value of the first row as a number, or 0 if there is none. */
  queryNumber(sql: string, args: readonly SqlValue[] = []): number {
    const [firstRow] = this.all(sql, args);
    return Number(firstRow?.[0]) || 0;
  }

  /** Returns the number of changed rows. */
  run(sql: string, args: readonly SqlValue[] = []): number {
    this.use(sql, args, (statement) => statement.step());
    return Number(this.database.changes());
  }

  /** Returns the id of the new row, or undefined if a conflict prevented the insertion. */
  insert(sql: string, args: readonly SqlValue[]): number | undefined {
    if (this.run(sql, args) === 0) return undefined;
    return Number(this.sqlite.capi.sqlite3_last_insert_rowid(this.database));
  }

  /** Rolls back all changes if `work` throws. */
  transaction<T>(work: () => T): T {
    this.exec('BEGIN IMMEDIATE');
    try {
      const result = work();
      this.exec('COMMIT');
      return result;
    } catch (error) {
      try {
        this.exec('ROLLBACK');
      } catch {
        // ROLLBACK fails if the disk is full, because SQLite has already rolled back.
      }
      throw error;
    }
  }

  close(): void {
    for (const statement of this.statements.values()) statement.finalize();
    this.statements.clear();
    this.database.close();
  }

  /** Cached statements keep their previous arguments, so `args` must have a value for each placeholder. */
  private use(sql: string, args: readonly SqlValue[], work: (statement: PreparedStatement) => void): void {
    const statement = this.statements.get(sql) ?? this.database.prepare(sql);
    this.statements.set(sql, statement);
    try {
      if (args.length > 0) statement.bind(args as SqlValue[]);
      work(statement);
    } finally {
      statement.reset();
    }
  }
}

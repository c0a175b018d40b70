import { isJsonMap, parseJsonMap } from '@/im/contents/json';
import type { SqlRow, SqlValue } from './SqlHandle';

interface Column<Row> {
  field: keyof Row & string;
  name: string;
  /** The field's value in an empty record. */
  empty: unknown;
}

/**
 * Converts records to table rows and back. The columns are derived from an empty record: `lastMsgSeq: 0`
 * stands for the integer column `last_msg_seq`. Booleans are stored as 0 or 1. Fields that are null in the
 * empty record are stored as JSON, or as an empty string if they are null.
 */
export class Columns<Row extends object> {
  private readonly columns: readonly Column<Row>[];
  /** The columns for a SELECT statement, in the order that `read` expects. */
  readonly list: string;
  /** The SQL that follows INSERT or REPLACE. `values` returns the arguments. */
  readonly insert: string;

  constructor(
    private readonly table: string,
    readonly empty: Row,
  ) {
    const fields = Object.keys(empty) as (keyof Row & string)[];
    this.columns = fields.map((field) => ({ field, name: columnName(field), empty: empty[field] }));
    this.list = this.columns.map(({ name }) => `${table}.${name}`).join();
    this.insert = insertInto(
      table,
      this.columns.map(({ name }) => name),
    );
  }

  get count(): number {
    return this.columns.length;
  }

  /**
   * Reads the record whose columns start at `offset` in the row. Values of the wrong type are read as empty.
   */
  read(row: SqlRow, offset = 0): Row {
    const record: Partial<Record<string, unknown>> = {};
    this.columns.forEach(({ field, empty }, index) => {
      record[field] = readValue(row[offset + index] ?? null, empty);
    });
    return record as Row;
  }

  values(record: Row): SqlValue[] {
    return this.columns.map(({ field }) => toSqlValue(record[field]));
  }

  /**
   * Like `insert` and `values`, but leaves out fields that are empty. The table's default values must be the
   * same as in the empty record, and at least one field must be filled.
   */
  insertFilled(record: Row): { sql: string; args: SqlValue[] } {
    const filled = this.columns.filter(({ field, empty }) => record[field] !== empty);
    return {
      sql: insertInto(
        this.table,
        filled.map(({ name }) => name),
      ),
      args: filled.map(({ field }) => toSqlValue(record[field])),
    };
  }
}

const columnName = (field: string) => field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

const insertInto = (table: string, names: readonly string[]) =>
  `INTO ${table} (${names.join()}) VALUES (${names.map(() => '?').join()})`;

const toSqlValue = (value: unknown): SqlValue =>
  isJsonMap(value) ? JSON.stringify(value) : ((value ?? '') as SqlValue);

function readValue(value: SqlValue, empty: unknown): unknown {
  switch (typeof empty) {
    case 'number':
      return Math.trunc(Number(value)) || 0;
    case 'boolean':
      return Boolean(Number(value));
    case 'string':
      return value === null ? '' : String(value);
    default:
      return value === null || value === '' ? null : (parseJsonMap(String(value)) ?? null);
  }
}

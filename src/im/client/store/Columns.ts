import { isJsonMap, parseJsonMap } from '@/im/contents/json';
import type { SqlRow, SqlValue } from './SqlHandle';

/**
 * Converts between records and rows of a table. The columns are derived from an empty record: `lastMsgSeq: 0`
 * means the integer column `last_msg_seq`. Booleans are stored as 0 or 1, and fields that are null in the
 * empty record as JSON.
 */
export class Columns<Row extends object> {
  private readonly fields: [keyof Row & string, unknown][];
  readonly names: string[];
  /** For SELECT: all columns, in the order that `read` expects. */
  readonly list: string;
  /** For INSERT and REPLACE, with the arguments that `values` returns. */
  readonly insert: string;

  constructor(
    private readonly table: string,
    readonly empty: Row,
  ) {
    this.fields = Object.entries(empty) as [keyof Row & string, unknown][];
    this.names = this.fields.map(([field]) =>
      field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`),
    );
    this.list = this.names.map((name) => `${table}.${name}`).join();
    this.insert = `INTO ${table} (${this.names.join()}) VALUES (${this.names.map(() => '?').join()})`;
  }

  /**
   * Reads the record whose columns start at `offset` in the row. Values of the wrong type are read as empty.
   */
  read(row: SqlRow, offset = 0): Row {
    const record: Partial<Record<string, unknown>> = {};
    this.fields.forEach(([field, empty], index) => {
      record[field] = readValue(row[offset + index] ?? null, empty);
    });
    return record as Row;
  }

  values(record: Row): SqlValue[] {
    return this.fields.map(([field]) => {
      const value = record[field];
      return isJsonMap(value) ? JSON.stringify(value) : ((value ?? '') as SqlValue);
    });
  }

  /** For INSERT: leaves out values of the empty record, which are also the table's defaults. */
  insertFilled(record: Row): { sql: string; args: SqlValue[] } {
    const names: string[] = [];
    const args: SqlValue[] = [];
    this.fields.forEach(([field, empty], index) => {
      if (record[field] === empty) return;
      names.push(this.names[index]!);
      args.push(record[field] as SqlValue);
    });
    const places = '?,'.repeat(names.length).slice(0, -1);
    return { sql: `INTO ${this.table} (${names.join()}) VALUES (${places})`, args };
  }
}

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

import type { SqlHandle } from './SqlHandle';
import type { SchemaScript } from './sql';

const ADD_COLUMN = /^ALTER\s+TABLE\s+['"]?(\w+)['"]?\s+ADD\s+(?:COLUMN\s+)?['"]?(\w+)['"]?/i;
const CREATE_TABLE = /^CREATE\s+TABLE(?:\s+IF\s+NOT\s+EXISTS)?\s+[`'"]?(\w+)[`'"]?/i;
const CREATE_INDEX = /^CREATE\s+(?:UNIQUE\s+)?INDEX(?:\s+IF\s+NOT\s+EXISTS)?\s+[`'"]?(\w+)[`'"]?/i;
const SCHEMA_CHANGE = /^(?:CREATE\s+(?:UNIQUE\s+)?(?:TABLE|INDEX)|ALTER\s+TABLE|DROP\s+INDEX)\b/i;

/**
 * Brings a database up to date and gives its schema version. Scripts that have run before only put back the
 * tables, columns and indexes that are missing, so a database that lost or never got one heals itself.
 * Scripts change the schema and nothing else: statements of any other kind are left out.
 */
export function migrate(db: SqlHandle, scripts: readonly SchemaScript[], storedVersion: number): number {
  const parsed = scripts.map(({ version, sql }) => ({ version, statements: splitStatements(sql) }));
  const indexes = lastIndexDefinitions(parsed.flatMap(({ statements }) => statements));
  for (const { version, statements } of parsed) {
    try {
      db.transaction(() => {
        for (const statement of statements) {
          const index = CREATE_INDEX.exec(statement)?.[1];
          if (index !== undefined && indexes.get(index) !== statement) continue;
          if (version <= storedVersion && !isRepair(statement)) continue;
          if (!isPresent(db, statement)) execute(db, statement);
        }
      });
    } catch (error) {
      throw new Error(`IM schema migration ${version} failed: ${error}`, { cause: error });
    }
  }
  return Math.max(0, ...scripts.map(({ version }) => version));
}

function splitStatements(sql: string): string[] {
  return sql
    .split(';')
    .map((piece) =>
      piece
        .replace(/--[^\n]*(?:\n|$)/g, ' ')
        .replace(/[\r\n]/g, ' ')
        .trim(),
    )
    .filter((statement) => SCHEMA_CHANGE.test(statement));
}

/** An index that a later script defines anew is only ever made in its last form. */
function lastIndexDefinitions(statements: readonly string[]): Map<string, string> {
  return new Map(
    statements.flatMap((statement) => {
      const name = CREATE_INDEX.exec(statement)?.[1];
      return name === undefined ? [] : [[name, statement] as const];
    }),
  );
}

function isRepair(statement: string): boolean {
  return [ADD_COLUMN, CREATE_TABLE, CREATE_INDEX].some((pattern) => pattern.test(statement));
}

function isPresent(db: SqlHandle, statement: string): boolean {
  const column = ADD_COLUMN.exec(statement);
  if (column) {
    return db.all('SELECT 1 FROM pragma_table_info(?) WHERE name = ?', [column[1]!, column[2]!]).length > 0;
  }
  const table = CREATE_TABLE.exec(statement)?.[1];
  if (table !== undefined) return definitionOf(db, 'table', table) !== undefined;
  const index = CREATE_INDEX.exec(statement)?.[1];
  if (index === undefined) return false;
  const definition = definitionOf(db, 'index', index);
  if (definition === undefined) return false;
  if (normalise(definition) === normalise(statement)) return true;
  db.exec(`DROP INDEX IF EXISTS [${index}]`);
  return false;
}

function definitionOf(db: SqlHandle, type: 'table' | 'index', name: string): string | undefined {
  const [row] = db.all('SELECT sql FROM sqlite_master WHERE type = ? AND name = ?', [type, name]);
  return row && String(row[0]);
}

/** Two definitions that differ only in case, quotes, white space or IF NOT EXISTS are the same. */
function normalise(definition: string): string {
  return definition
    .toLowerCase()
    .replace(/if\s+not\s+exists/g, '')
    .replace(/[\s`'"]/g, '');
}

/** SQLite compares names without their case, the tests above with it: what it knows already is no failure. */
function execute(db: SqlHandle, statement: string): void {
  try {
    db.exec(statement);
  } catch (error) {
    const text = String(error).toLowerCase();
    const known = ADD_COLUMN.test(statement) ? 'duplicate column name' : 'already exists';
    if (!text.includes(known) || !isRepair(statement)) throw error;
  }
}

/**
 * Updates the schema of the message database with numbered scripts.
 *
 * Each time the database is opened, tables, columns and indexes that are missing are created again, also those
 * of scripts that have already run. This repairs incomplete databases, but it limits what scripts can do:
 * - A dropped index or a renamed table would be created again under its old name at the next start.
 * - To change an index, define an index with the same name in a new script.
 * - Statements that don't change the schema are ignored. So is DROP TABLE.
 */
import type { SqlHandle } from './SqlHandle';
import type { SchemaScript } from './sql';

interface Statement {
  sql: string;
  /** What the statement adds to the schema, or `nothing` if it removes or renames something. */
  adds: 'table' | 'column' | 'index' | 'nothing';
  /** The name of the new table, column or index. */
  name: string;
  /** The table to which a column is added. */
  table: string;
}

const SCHEMA_CHANGE = /^(?:CREATE\s+(?:UNIQUE\s+)?(?:TABLE|INDEX)|ALTER\s+TABLE|DROP\s+INDEX)\b/i;
const additions = [
  ['table', /^CREATE\s+TABLE(?:\s+IF\s+NOT\s+EXISTS)?\s+[`'"]?(?<name>\w+)/i],
  ['column', /^ALTER\s+TABLE\s+['"]?(?<table>\w+)['"]?\s+ADD\s+(?:COLUMN\s+)?['"]?(?<name>\w+)/i],
  ['index', /^CREATE\s+(?:UNIQUE\s+)?INDEX(?:\s+IF\s+NOT\s+EXISTS)?\s+[`'"]?(?<name>\w+)/i],
] as const;

/**
 * Runs all scripts that are newer than `storedVersion`, and repairs the schema of the older ones. Returns the
 * new version.
 */
export function migrate(db: SqlHandle, scripts: readonly SchemaScript[], storedVersion: number): number {
  const parsed = scripts.map(({ version, sql }) => ({ version, statements: parseScript(sql) }));
  // If several scripts define the same index, only the last definition is used.
  const indexes = parsed.flatMap(({ statements }) => statements.filter(({ adds }) => adds === 'index'));
  const latestIndexes = new Map(indexes.map(({ name, sql }) => [name, sql]));
  for (const { version, statements } of parsed) {
    const hasRunBefore = version <= storedVersion;
    try {
      db.transaction(() => {
        for (const statement of statements) {
          const { adds, name, sql } = statement;
          const isReplacedLater = adds === 'index' && latestIndexes.get(name) !== sql;
          const isDone = adds === 'nothing' && hasRunBefore;
          if (!isReplacedLater && !isDone) apply(db, statement);
        }
      });
    } catch (error) {
      throw new Error(`IM schema migration ${version} failed: ${error}`, { cause: error });
    }
  }
  return Math.max(0, ...scripts.map(({ version }) => version));
}

function parseScript(script: string): Statement[] {
  return script
    .replace(/--.*/g, '')
    .split(';')
    .map((sql) => sql.trim())
    .filter((sql) => SCHEMA_CHANGE.test(sql))
    .map(parseStatement);
}

function parseStatement(sql: string): Statement {
  for (const [adds, pattern] of additions) {
    const names = pattern.exec(sql)?.groups;
    if (names) return { sql, adds, name: names.name!, table: names.table ?? '' };
  }
  return { sql, adds: 'nothing', name: '', table: '' };
}

/** Runs the statement, unless the database already has what it adds. */
function apply(db: SqlHandle, statement: Statement): void {
  if (statement.adds === 'index') dropOutdatedIndex(db, statement);
  if (!isPresent(db, statement)) db.exec(statement.sql);
}

/** Deletes an index that has the same name but a different definition. */
function dropOutdatedIndex(db: SqlHandle, { sql, name }: Statement): void {
  const [row] = db.all("SELECT sql FROM sqlite_master WHERE type = 'index' AND name = ? COLLATE NOCASE", [
    name,
  ]);
  if (row && normalize(String(row[0])) !== normalize(sql)) db.exec(`DROP INDEX [${name}]`);
}

function isPresent(db: SqlHandle, { adds, name, table }: Statement): boolean {
  switch (adds) {
    case 'nothing':
      return false;
    case 'column':
      return (
        db.all('SELECT 1 FROM pragma_table_info(?) WHERE name = ? COLLATE NOCASE', [table, name]).length > 0
      );
    default: {
      const sql = 'SELECT 1 FROM sqlite_master WHERE type = ? AND name = ? COLLATE NOCASE';
      return db.all(sql, [adds, name]).length > 0;
    }
  }
}

/**
 * Removes differences in case, quotes, white space and IF NOT EXISTS, so that definitions can be compared.
 */
function normalize(definition: string): string {
  return definition
    .toLowerCase()
    .replace(/if\s+not\s+exists/g, '')
    .replace(/[\s`'"]/g, '');
}

import type { SqlHandle } from './SqlHandle';
import type { SchemaScript } from './sql';

/**
 * Patterns for statements that add to the schema. Each pattern captures the name of the new table, column or
 * index. For columns, it first captures the table's name.
 */
const additions = {
  column: /^ALTER\s+TABLE\s+['"]?(\w+)['"]?\s+ADD\s+(?:COLUMN\s+)?['"]?(\w+)['"]?/i,
  table: /^CREATE\s+TABLE(?:\s+IF\s+NOT\s+EXISTS)?\s+[`'"]?(\w+)[`'"]?/i,
  index: /^CREATE\s+(?:UNIQUE\s+)?INDEX(?:\s+IF\s+NOT\s+EXISTS)?\s+[`'"]?(\w+)[`'"]?/i,
};
const SCHEMA_CHANGE = /^(?:CREATE\s+(?:UNIQUE\s+)?(?:TABLE|INDEX)|ALTER\s+TABLE|DROP\s+INDEX)\b/i;

interface Statement {
  sql: string;
  /** Undefined if the statement removes or renames something. */
  adds?: keyof typeof additions;
  names: readonly string[];
}

/**
 * Updates the database to the latest schema, and returns the schema's version. Scripts up to `storedVersion`
 * have already run, so only their missing tables, columns and indexes are created again. Statements that
 * don't change the schema are ignored.
 */
export function migrate(db: SqlHandle, scripts: readonly SchemaScript[], storedVersion: number): number {
  const parsed = scripts.map(({ version, sql }) => ({ version, statements: statementsOf(sql) }));
  const latestIndexes = latestIndexDefinitions(parsed.flatMap(({ statements }) => statements));
  for (const { version, statements } of parsed) {
    const hasRunBefore = version <= storedVersion;
    const wanted = statements.filter(({ adds, names, sql }) => {
      if (adds === 'index') return latestIndexes.get(names[0]!) === sql;
      return adds !== undefined || !hasRunBefore;
    });
    try {
      db.transaction(() => {
        for (const statement of wanted) {
          if (statement.adds === 'index') dropOutdatedIndex(db, statement);
          if (!isPresent(db, statement)) execute(db, statement);
        }
      });
    } catch (error) {
      throw new Error(`IM schema migration ${version} failed: ${error}`, { cause: error });
    }
  }
  return Math.max(0, ...scripts.map(({ version }) => version));
}

/** If several scripts define the same index, only the last definition is used. */
function latestIndexDefinitions(statements: readonly Statement[]): Map<string, string> {
  const indexes = statements.filter(({ adds }) => adds === 'index');
  return new Map(indexes.map(({ names, sql }) => [names[0]!, sql]));
}

function statementsOf(script: string): Statement[] {
  return script
    .split(';')
    .map((piece) =>
      piece
        .replace(/--[^\n]*(?:\n|$)/g, ' ')
        .replace(/[\r\n]/g, ' ')
        .trim(),
    )
    .filter((sql) => SCHEMA_CHANGE.test(sql))
    .map((sql) => {
      const kinds = Object.keys(additions) as (keyof typeof additions)[];
      const adds = kinds.find((kind) => additions[kind].test(sql));
      return { sql, adds, names: (adds && additions[adds].exec(sql)?.slice(1)) ?? [] };
    });
}

/** Deletes an index that has the same name but a different definition. */
function dropOutdatedIndex(db: SqlHandle, { sql, names: [name = ''] }: Statement): void {
  const [row] = db.all("SELECT sql FROM sqlite_master WHERE type = 'index' AND name = ?", [name]);
  if (row && normalize(String(row[0])) !== normalize(sql)) db.exec(`DROP INDEX [${name}]`);
}

/** Whether the database already has what the statement adds. */
function isPresent(db: SqlHandle, { adds, names }: Statement): boolean {
  if (!adds) return false;
  const sql =
    adds === 'column'
      ? 'SELECT 1 FROM pragma_table_info(?) WHERE name = ?'
      : 'SELECT 1 FROM sqlite_master WHERE type = ? AND name = ?';
  return db.all(sql, adds === 'column' ? [...names] : [adds, ...names]).length > 0;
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

/**
 * Runs a statement. Ignores the error if the table, column or index already exists, because `isPresent`
 * doesn't find names that differ in case.
 */
function execute(db: SqlHandle, { sql, adds }: Statement): void {
  try {
    db.exec(sql);
  } catch (error) {
    const existsError = adds === 'column' ? 'duplicate column name' : 'already exists';
    if (!adds || !String(error).toLowerCase().includes(existsError)) throw error;
  }
}

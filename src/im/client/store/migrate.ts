import type { SqlHandle } from './SqlHandle';
import type { SchemaScript } from './sql';

/** How statements add something to a schema, with its name, and that of the table before a column's. */
const additions = {
  column: /^ALTER\s+TABLE\s+['"]?(\w+)['"]?\s+ADD\s+(?:COLUMN\s+)?['"]?(\w+)['"]?/i,
  table: /^CREATE\s+TABLE(?:\s+IF\s+NOT\s+EXISTS)?\s+[`'"]?(\w+)[`'"]?/i,
  index: /^CREATE\s+(?:UNIQUE\s+)?INDEX(?:\s+IF\s+NOT\s+EXISTS)?\s+[`'"]?(\w+)[`'"]?/i,
};
const SCHEMA_CHANGE = /^(?:CREATE\s+(?:UNIQUE\s+)?(?:TABLE|INDEX)|ALTER\s+TABLE|DROP\s+INDEX)\b/i;

interface Statement {
  sql: string;
  /** What it adds; nothing where it takes away or renames. */
  adds?: keyof typeof additions;
  names: readonly string[];
}

/**
 * Brings a database up to date and gives its schema version. Scripts that have run before only put back the
 * tables, columns and indexes that are missing, so a database that lost or never got one heals itself.
 * Scripts change the schema and nothing else: statements of any other kind are left out.
 */
export function migrate(db: SqlHandle, scripts: readonly SchemaScript[], storedVersion: number): number {
  const parsed = scripts.map(({ version, sql }) => ({ version, statements: statementsOf(sql) }));
  const all = parsed.flatMap(({ statements }) => statements);
  // An index that a later script defines anew is only ever made in its last form.
  const indexes = new Map(
    all.filter(({ adds }) => adds === 'index').map(({ names, sql }) => [names[0], sql]),
  );
  const isOutdated = ({ adds, names, sql }: Statement) => adds === 'index' && indexes.get(names[0]) !== sql;
  for (const { version, statements } of parsed) {
    const wanted = statements.filter((one) => !isOutdated(one) && (version > storedVersion || one.adds));
    try {
      db.transaction(() => {
        for (const statement of wanted) if (!isPresent(db, statement)) execute(db, statement);
      });
    } catch (error) {
      throw new Error(`IM schema migration ${version} failed: ${error}`, { cause: error });
    }
  }
  return Math.max(0, ...scripts.map(({ version }) => version));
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

function isPresent(db: SqlHandle, { sql, adds, names }: Statement): boolean {
  if (!adds) return false;
  if (adds === 'column')
    return db.all('SELECT 1 FROM pragma_table_info(?) WHERE name = ?', [...names]).length > 0;
  const [name = ''] = names;
  const [row] = db.all('SELECT sql FROM sqlite_master WHERE type = ? AND name = ?', [adds, name]);
  if (!row || adds === 'table') return row !== undefined;
  if (normalise(String(row[0])) === normalise(sql)) return true;
  db.exec(`DROP INDEX IF EXISTS [${name}]`);
  return false;
}

/** Two definitions that differ only in case, quotes, white space or IF NOT EXISTS are the same. */
function normalise(definition: string): string {
  return definition
    .toLowerCase()
    .replace(/if\s+not\s+exists/g, '')
    .replace(/[\s`'"]/g, '');
}

/** SQLite compares names without their case, the tests above with it: what it knows already is no failure. */
function execute(db: SqlHandle, { sql, adds }: Statement): void {
  try {
    db.exec(sql);
  } catch (error) {
    const known = adds === 'column' ? 'duplicate column name' : 'already exists';
    if (!adds || !String(error).toLowerCase().includes(known)) throw error;
  }
}

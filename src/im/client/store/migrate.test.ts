import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { beforeEach, expect, it } from 'vitest';
import { migrate } from './migrate';
import { SqlHandle } from './SqlHandle';
import { schemaScripts } from './sql';

const sqlite = await sqlite3InitModule();
let db: SqlHandle;

beforeEach(() => {
  db = new SqlHandle(sqlite, new sqlite.oo1.DB(':memory:'));
});

const scripts = (...sqls: string[]) => sqls.map((sql, index) => ({ version: index + 1, sql }));
const columns = (table: string) => db.all('SELECT name FROM pragma_table_info(?)', [table]).flat();
const indexes = () => db.all("SELECT name, sql FROM sqlite_master WHERE type = 'index' AND sql IS NOT NULL");

it('migrate creates the schema of a new database, and changes nothing when it runs again', () => {
  expect(migrate(db, schemaScripts, 0)).toBe(schemaScripts.at(-1)!.version);
  const schema = db.all('SELECT * FROM sqlite_master ORDER BY name');
  migrate(db, schemaScripts, 0);
  expect(db.all('SELECT * FROM sqlite_master ORDER BY name')).toEqual(schema);
});

it('migrate creates missing tables, columns and indexes of earlier scripts again, but repeats no deletion or renaming', () => {
  const all = scripts(
    'CREATE TABLE a (x); CREATE TABLE b (x); CREATE INDEX by_x ON a (x)',
    'ALTER TABLE a ADD COLUMN y; DROP INDEX by_x; ALTER TABLE b RENAME TO c',
  );
  db.exec('CREATE TABLE a (x); CREATE TABLE b (x)');
  migrate(db, all, 2);
  expect(columns('a')).toEqual(['x', 'y']);
  expect(columns('b')).toEqual(['x']);
  expect(indexes()).toHaveLength(1);
});

it('migrate creates an index again only if its definition has changed, and uses the latest definition', () => {
  db.exec('CREATE TABLE a (x, y); CREATE INDEX same ON a (x); CREATE INDEX other ON a (x)');
  const before = db.all("SELECT rootpage FROM sqlite_master WHERE name = 'same'");
  migrate(
    db,
    scripts(
      'CREATE UNIQUE INDEX other ON a (x, y)',
      'create  index IF NOT EXISTS "same" on a\n(x); CREATE INDEX other ON a (y)',
    ),
    0,
  );
  expect(db.all("SELECT rootpage FROM sqlite_master WHERE name = 'same'")).toEqual(before);
  expect(indexes()).toContainEqual(['other', 'CREATE INDEX other ON a (y)']);
});

it('migrate ignores statements that do not change the schema', () => {
  migrate(
    db,
    scripts('CREATE TABLE a (x); -- INSERT; \n INSERT INTO a VALUES (1); ;\n CREATE TABLE B (x)'),
    0,
  );
  expect(db.all('SELECT * FROM a')).toEqual([]);
  expect(columns('b')).toEqual(['x']);
});

it('migrate rolls back only the script that fails, and reports its version', () => {
  const broken = scripts('CREATE TABLE a (x)', 'CREATE TABLE b (x); CREATE INDEX i ON missing (x)');
  expect(() => migrate(db, broken, 0)).toThrow(/^IM schema migration 2 failed: .*no such table/);
  expect(db.all("SELECT name FROM sqlite_master WHERE type = 'table'")).toEqual([['a']]);
});

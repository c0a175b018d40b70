/*
 * Runs `migrate` against a real SQLite database in memory and checks the resulting schema by
 * querying SQLite's own catalogue. Each test starts with an empty database, which some first fill
 * by hand to imitate an existing or damaged one. The test then passes either the app's real
 * scripts or a few short ones to `migrate`. The third argument decides which scripts count as
 * already run: with 0, all of them are new.
 */
import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { beforeEach, describe, expect, it } from 'vitest';
import { migrate } from './migrate';
import { SqlHandle } from './SqlHandle';
import { schemaScripts } from './sql';

/**
 * Loading the WebAssembly module is asynchronous, so it happens once for all tests. Only the
 * database is created anew.
 */
const sqlite = await sqlite3InitModule();
let db: SqlHandle;

beforeEach(() => {
  // Each connection to `:memory:` gets its own empty database, so no table or index of one test
  // can affect the next.
  db = new SqlHandle(sqlite, new sqlite.oo1.DB(':memory:'));
});

/**
 * Versions start at 1, so the stored version 0 is lower than all of them. With two scripts, a
 * stored version of 2 means that both have run.
 */
const scripts = (...sqls: string[]) => sqls.map((sql, index) => ({ version: index + 1, sql }));
/**
 * Returns the column names in the order of the table's columns. The result is an empty list if the
 * table doesn't exist, so `[]` also serves as a check that a table is missing.
 */
const columns = (table: string) => db.all('SELECT name FROM pragma_table_info(?)', [table]).flat();
/**
 * SQLite stores no SQL text for the indexes that it creates itself for PRIMARY KEY and UNIQUE
 * constraints. The condition leaves these out.
 */
const indexes = () => db.all("SELECT name, sql FROM sqlite_master WHERE type = 'index' AND sql IS NOT NULL");

describe('migrate', () => {
  it('creates the schema of a new database', () => {
    // `migrate` returns the highest version, so this expects the last script in the list to have
    // the highest number.
    expect(migrate(db, schemaScripts, 0)).toBe(schemaScripts.at(-1)!.version);
    expect(columns('packed_history')).toEqual(['channel_id', 'channel_type', 'messages']);
  });

  it('changes nothing if the schema is already up to date', () => {
    const schema = () => db.all('SELECT * FROM sqlite_master ORDER BY name');
    migrate(db, schemaScripts, 0);
    const before = schema();
    // Passing 0 again makes every script count as new. The schema therefore stays the same only
    // because `migrate` finds each table, column and index in place, not because it skips old
    // versions.
    migrate(db, schemaScripts, 0);
    expect(schema()).toEqual(before);
  });

  describe('when repairing an incomplete schema', () => {
    // The second script mixes a statement that adds something, and so can be repaired, with two
    // that only remove or rename.
    const earlier = scripts(
      'CREATE TABLE a (x); CREATE TABLE b (x); CREATE INDEX by_x ON a (x)',
      'ALTER TABLE a ADD COLUMN y; DROP INDEX by_x; ALTER TABLE b RENAME TO c',
    );

    beforeEach(() => {
      // Only `b` exists, although version 2 says that both scripts have run. `migrate` then
      // creates `a` and `by_x`, keeps `b` and adds `y`, but skips DROP INDEX and RENAME because 2
      // <= 2.
      db.exec('CREATE TABLE b (x)');
      migrate(db, earlier, 2);
    });

    it('recreates the missing tables, columns and indexes', () => {
      expect(columns('a')).toEqual(['x', 'y']);
      // The index is back even though the second script drops it, because drops aren't repeated
      // for versions that have run.
      expect(indexes()).toEqual([['by_x', 'CREATE INDEX by_x ON a (x)']]);
    });

    it('doesn’t repeat table renames from earlier scripts', () => {
      expect(columns('b')).toEqual(['x']);
      expect(columns('c')).toEqual([]);
    });
  });

  it('keeps an index if only the formatting of its definition has changed', () => {
    const rootPage = () => db.all("SELECT rootpage FROM sqlite_master WHERE name = 'by_x'");
    db.exec('CREATE TABLE a (x, y); CREATE INDEX by_x ON a (x); CREATE INDEX by_y ON a (y)');
    const before = rootPage();
    // Both definitions are reduced to `createindexby_xona(x)` before they are compared, so the
    // existing index counts as up to date.
    migrate(db, scripts('create  index IF NOT EXISTS "by_x" on a\n(x)'), 0);
    expect(rootPage()).toEqual(before);
  });

  it('replaces an index whose definition has changed', () => {
    db.exec('CREATE TABLE a (x, y); CREATE INDEX i ON a (x)');
    // The first script's definition is skipped because the second one defines `i` again. The
    // second differs from the existing index on `x`, so that index is dropped before the new one
    // is created.
    migrate(db, scripts('CREATE UNIQUE INDEX i ON a (x, y)', 'CREATE INDEX i ON a (y)'), 0);
    expect(indexes()).toEqual([['i', 'CREATE INDEX i ON a (y)']]);
  });

  it('skips statements that don’t change the schema, such as INSERT', () => {
    migrate(db, scripts('CREATE TABLE a (x); -- INSERT; \n INSERT INTO a VALUES (1); ;'), 0);
    // The query would throw if the table were missing, so an empty result shows both that CREATE
    // TABLE ran and that INSERT didn't.
    expect(db.all('SELECT * FROM a')).toEqual([]);
  });

  it('ignores comments, even if they contain a semicolon', () => {
    // Comments must be removed before the script is split at semicolons. Otherwise the second part
    // would begin with "the second one follows" instead of CREATE, and would be ignored as no
    // schema change.
    migrate(db, scripts('-- the first table; the second one follows\nCREATE TABLE a (x)'), 0);
    expect(columns('a')).toEqual(['x']);
  });

  it('ignores the difference between upper and lower case in table names', () => {
    db.exec('CREATE TABLE a (x)');
    // SQLite treats `A` and `a` as the same table. If `migrate` didn't, creating `A` would fail
    // and roll back the whole script, so the existence of `b` shows that `A` was recognized.
    migrate(db, scripts('CREATE TABLE A (x); CREATE TABLE b (x)'), 0);
    expect(columns('b')).toEqual(['x']);
  });

  it('rolls back only the failed script, and reports its version number', () => {
    // The second script creates `b` before it fails, so there is something to roll back.
    const broken = scripts('CREATE TABLE a (x)', 'CREATE TABLE b (x); CREATE INDEX i ON missing (x)');
    expect(() => migrate(db, broken, 0)).toThrow(/^IM schema migration 2 failed: .*no such table/);
    // Each script has its own transaction: `a` was committed with script 1, while `b` disappeared
    // with script 2.
    expect(db.all("SELECT name FROM sqlite_master WHERE type = 'table'")).toEqual([['a']]);
  });
});

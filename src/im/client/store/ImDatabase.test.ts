/*
 * Checks the order in which `ImDatabase` opens and closes databases when calls overlap or the
 * account changes, using stores in memory. `signIn` replaces the account that the database reads
 * through a callback, so a switch takes effect at once, even in the middle of a call. `steps` then
 * shows which databases were really opened and closed, and in what order.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { memoryPreferences } from '../connection/testPhone';
import { ImOptions } from '../ImOptions';
import type { Preferences } from '../ports';
import { ImDatabase } from './ImDatabase';
import { memoryStores } from './memoryStores';
import type { OpenedStore } from './StorePort';
import { schemaScripts } from './sql';

let preferences: Preferences;
let account: ImOptions;
let database: ImDatabase;
/** The databases that were opened and closed, in order. */
let steps: string[];

beforeEach(() => {
  const openMemory = memoryStores();
  preferences = memoryPreferences();
  account = new ImOptions('a', 'token');
  steps = [];
  // Logs the opening before it starts and the closing when the store reports it, whoever closed
  // the store.
  const openStore = async (uid: string, schemaVersion: number): Promise<OpenedStore> => {
    steps.push(`open ${uid}`);
    const opened = await openMemory(uid, schemaVersion);
    void opened.store.closed.then(() => steps.push(`close ${uid}`));
    return opened;
  };
  database = new ImDatabase(() => account, openStore, preferences);
});

const signIn = (uid: string) => {
  account = new ImOptions(uid, 'token');
};

describe('ImDatabase', () => {
  it('opens an account’s database only once, even for several callers', async () => {
    // The first call registers its opening before it waits, so the second one finds it and shares
    // its result.
    const opened = Promise.all([database.openImDatabase(), database.openImDatabase()]);
    expect(database.isOpenForCurrentUser).toBe(false);
    expect(await opened).toEqual([true, true]);
    expect(await database.openImDatabase()).toBe(true);
    expect(steps).toEqual(['open a']);
  });

  it('stores the schema version', async () => {
    await database.openImDatabase();
    expect(await preferences.get('sv_max_sql_version_a')).toBe(String(schemaScripts.at(-1)!.version));
  });

  // The opening runs as a queued step, after `signIn`. It notices the other account before it
  // opens anything, so `open a` is never logged.
  it('doesn’t open an account’s database if the user has already switched accounts', async () => {
    const first = database.openImDatabase();
    signIn('b');
    const second = database.openImDatabase();
    expect(await Promise.all([first, second])).toEqual([false, true]);
    expect(steps).toEqual(['open b']);
  });

  it('closes the previous account’s database before opening the next account’s database', async () => {
    await database.openImDatabase();
    signIn('b');
    // The old database is still open here, but it no longer counts because its account isn't
    // signed in.
    expect(database.isOpenForCurrentUser).toBe(false);
    expect(await database.openImDatabase()).toBe(true);
    expect(steps).toEqual(['open a', 'close a', 'open b']);
  });

  it('can be closed while it is still opening', async () => {
    const opening = database.openImDatabase();
    // Lets the queued step begin. Without this pause, `closeImDatabase` would cancel the opening
    // before it starts, and `steps` would stay empty.
    await Promise.resolve();
    await database.closeImDatabase();
    expect(await opening).toBe(false);
    expect(steps).toEqual(['open a', 'close a']);
    expect(await database.call('getSyncKey')).toBeUndefined();
  });

  it('returns no result if the user switches accounts during a query', async () => {
    await database.openImDatabase();
    const request = database.call('getSyncKey');
    signIn('b');
    expect(await request).toBeUndefined();
  });

  it('can reopen a database that another window has taken over', async () => {
    await database.openImDatabase();
    // Closes the store without going through `ImDatabase`, which must notice this through `closed`
    // and forget the store.
    await database.currentDb!.close();
    expect(database.isOpenForCurrentUser).toBe(false);
    expect(await database.openImDatabase()).toBe(true);
  });

  // `DiskStore` uses the id in a directory and a file name, so only letters, digits, `_` and `-`
  // are accepted. The check comes before the queue, so nothing is opened.
  const unsafeAccountIds = ['', '../b', 'a/b', 'a.db', 'a b'];
  it.each(unsafeAccountIds)('rejects the unsafe account id "%s"', async (uid) => {
    signIn(uid);
    await expect(database.openImDatabase()).rejects.toThrow('Cannot open IM database');
    expect(steps).toEqual([]);
  });
});

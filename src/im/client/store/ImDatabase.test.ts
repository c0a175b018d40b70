import { beforeEach, expect, it } from 'vitest';
import { memoryPreferences } from '../connection/testPhone';
import { ImOptions } from '../ImOptions';
import { ImDatabase } from './ImDatabase';
import { memoryStores } from './memoryStore';
import type { OpenedStore } from './StorePort';
import { schemaScripts } from './sql';

const preferences = memoryPreferences();
let account: ImOptions;
let database: ImDatabase;
/** What happened to the files, in order. */
let steps: string[];

beforeEach(() => {
  const openMemory = memoryStores();
  account = new ImOptions('a', 'token');
  steps = [];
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

it('opens an account’s database once, however many ask', async () => {
  const both = Promise.all([database.openImDatabase(), database.openImDatabase()]);
  expect(database.isOpenForCurrentUser).toBe(false);
  expect(await both).toEqual([true, true]);
  expect(await database.openImDatabase()).toBe(true);
  expect(steps).toEqual(['open a']);
  expect(await preferences.get('sv_max_sql_version_a')).toBe(String(schemaScripts.at(-1)!.version));
});

it('leaves the old account’s database behind when another signs in meanwhile', async () => {
  const first = database.openImDatabase();
  signIn('b');
  const second = database.openImDatabase();
  expect(await Promise.all([first, second])).toEqual([false, true]);
  expect(database.isOpenForCurrentUser).toBe(true);
  signIn('c');
  expect(database.isOpenForCurrentUser).toBe(false);
  expect(await database.openImDatabase()).toBe(true);
  expect(steps).toEqual(['open b', 'close b', 'open c']);
});

it('ends up closed when it is closed while opening', async () => {
  const opening = database.openImDatabase();
  await Promise.resolve();
  await database.closeImDatabase();
  expect(await opening).toBe(false);
  expect(steps.filter((step) => step.startsWith('open'))).toHaveLength(
    steps.filter((step) => step.startsWith('close')).length,
  );
  expect(await database.call('getSyncKey')).toBeUndefined();
});

it('gives no account the answer to another’s question', async () => {
  await database.openImDatabase();
  const request = database.call('getSyncKey');
  signIn('b');
  expect(await request).toBeUndefined();
});

it('notices when its store is taken away', async () => {
  await database.openImDatabase();
  await database.currentDb!.close();
  expect(database.isOpenForCurrentUser).toBe(false);
  expect(await database.openImDatabase()).toBe(true);
});

it.each(['', '../b', 'a/b', 'a.db', 'a b'])('refuses to open a file for the id "%s"', async (uid) => {
  signIn(uid);
  await expect(database.openImDatabase()).rejects.toThrow('Cannot open IM database');
  expect(steps).toEqual([]);
});

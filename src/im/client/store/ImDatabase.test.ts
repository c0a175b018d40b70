import { beforeEach, expect, it } from 'vitest';
import { memoryPreferences } from '../connection/testPhone';
import { ImOptions } from '../ImOptions';
import { ImDatabase } from './ImDatabase';
import { memoryStores } from './memoryStores';
import type { OpenedStore } from './StorePort';
import { schemaScripts } from './sql';

const preferences = memoryPreferences();
let account: ImOptions;
let database: ImDatabase;
/** The databases that were opened and closed, in order. */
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

it('ImDatabase opens a database once, even if several callers need it', async () => {
  const both = Promise.all([database.openImDatabase(), database.openImDatabase()]);
  expect(database.isOpenForCurrentUser).toBe(false);
  expect(await both).toEqual([true, true]);
  expect(await database.openImDatabase()).toBe(true);
  expect(steps).toEqual(['open a']);
  expect(await preferences.get('sv_max_sql_version_a')).toBe(String(schemaScripts.at(-1)!.version));
});

it('ImDatabase never has two databases open, even if another account signs in while the first one is being opened', async () => {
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

it('a database that is closed while it is being opened stays closed', async () => {
  const opening = database.openImDatabase();
  await Promise.resolve();
  await database.closeImDatabase();
  expect(await opening).toBe(false);
  expect(steps.filter((step) => step.startsWith('open'))).toHaveLength(
    steps.filter((step) => step.startsWith('close')).length,
  );
  expect(await database.call('getSyncKey')).toBeUndefined();
});

it('a call returns undefined if the account changes before the result arrives', async () => {
  await database.openImDatabase();
  const request = database.call('getSyncKey');
  signIn('b');
  expect(await request).toBeUndefined();
});

it('a database can be opened again after another window has taken it over', async () => {
  await database.openImDatabase();
  await database.currentDb!.close();
  expect(database.isOpenForCurrentUser).toBe(false);
  expect(await database.openImDatabase()).toBe(true);
});

it.each(['', '../b', 'a/b', 'a.db', 'a b'])(
  'ImDatabase rejects the account id "%s", which could lead to another file',
  async (uid) => {
    signIn(uid);
    await expect(database.openImDatabase()).rejects.toThrow('Cannot open IM database');
    expect(steps).toEqual([]);
  },
);

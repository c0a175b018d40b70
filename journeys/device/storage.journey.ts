/*
 * Checks what the device layer keeps in the browser's database and caches when something gets in
 * the way: the app closes, media fills the space, writes overlap, or a newer version takes over
 * the database. Each test opens its own phone, changes the storage through `window.device` or
 * browser interfaces, and reads it back. Where a restart lies between writing and reading, the
 * values have to come from persistent storage, not from memory.
 */
import type { Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import { fillWithMedia, isCached } from '../support/fillWithMedia';
import { freezePage } from '../support/freezePage';
import { buildDevicePage } from './openDevicePage';

const { openDevice } = buildDevicePage();

/**
 * Only has to be higher than the version that the app uses, because IndexedDB upgrades a database
 * when it is opened with a higher version.
 */
const NEWER_DATABASE_VERSION = 1000;

describe('storage', () => {
  it('keeps a value that is written just before the app closes', async () => {
    const { page, restart } = await openDevice();
    await page.evaluate(async () => {
      const { preferences, protectedPreferences } = window.device;
      await protectedPreferences.write('token', 'secret');
      // Don't await these writes, because the app is to be closed while they are pending.
      preferences.write('theme_code', '"1"');
      // Writes the same key again, so the pending writes must also keep their order: after the
      // restart, the second value has to win.
      preferences.write('theme_code', '"2"');
    });
    await restart();
    const stored = await page.evaluate(async () => {
      const { preferences, protectedPreferences } = window.device;
      return {
        preferences: Object.fromEntries(await preferences.readAll()),
        protectedPreferences: Object.fromEntries(await protectedPreferences.readAll()),
      };
    });
    expect(stored).toEqual({
      preferences: { theme_code: '"2"' },
      protectedPreferences: { token: 'secret' },
    });
  });

  it('deletes the oldest cached media to make space for a draft and its photos', async () => {
    const { page, restart } = await openDevice();
    await fillWithMedia(page);
    const photoPath = await page.evaluate(async () => {
      const { preferences, files } = window.device;
      await preferences.write('draft', 'x'.repeat(2_000_000));
      return (await files.add(new Blob([new Uint8Array(3_000_000)]))).path;
    });
    await restart();
    const stored = await page.evaluate(async (path) => {
      const { preferences, files } = window.device;
      const draft = (await preferences.readAll()).get('draft');
      const photo = await files.find(path);
      return { draftLength: draft?.length, photoSize: photo?.size };
    }, photoPath);
    expect(stored).toEqual({ draftLength: 2_000_000, photoSize: 3_000_000 });
    const [oldestFile, newestFile] = [1, 20];
    // Deletion must start with the oldest file and stop before the newest: file 1 is gone, and
    // file 20 is still there.
    expect(await isCached(page, oldestFile)).toBe(false);
    expect(await isCached(page, newestFile)).toBe(true);
  });

  it('never lets a slow write overwrite a newer value', async () => {
    const { page } = await openDevice();
    await fillWithMedia(page);
    const draft = await page.evaluate(async () => {
      const { preferences } = window.device;
      // Saved before the replacement below, which would otherwise call itself. It needs `call`,
      // because the browser's function only works with `caches` as its `this`.
      const { keys } = caches;
      const newest = new Promise((resolve) => {
        // Write a preference while the app looks for cached media to delete, which calls this function.
        caches.keys = () => {
          // Runs in the middle of the large write, which is still looking for space. When that
          // write continues, it must not replace this newer value.
          resolve(preferences.write('draft', 'newest'));
          return keys.call(caches);
        };
      });
      // `newest` follows the promise of the inner write, so this waits for both. It would never
      // settle if the large write didn't look for cached media, so the test can't pass without the
      // overlap.
      await Promise.all([preferences.write('draft', 'x'.repeat(2_000_000)), newest]);
      return (await preferences.readAll()).get('draft');
    });
    expect(draft).toBe('newest');
  });

  it('stores no entry of a batch if one entry is invalid', async () => {
    const { page } = await openDevice();
    const result = await page.evaluate(async () => {
      const table = await window.device.openTable<unknown>('api_cache');
      await table.write(new Map([['a', '1']]));
      // IndexedDB could store `b`, but it can't clone the function under `c`. The batch must fail
      // as a whole: `b` is missing afterwards, and the earlier `a` remains.
      const failure = await table
        .write(
          new Map<string, unknown>([
            ['b', '2'],
            ['c', () => {}],
          ]),
        )
        .catch((error) => error.name);
      // Removing a key that doesn't exist must not reject.
      await table.remove(['unknown']);
      return { failure, keys: await table.keys(), missing: await table.read('b') };
    });
    expect(result).toEqual({ failure: 'DataCloneError', keys: ['a'], missing: undefined });
  });

  /** Writes a preference, and returns all stored preferences. */
  const writeAndRead = (page: Page) =>
    page.evaluate(async () => {
      const { preferences } = window.device;
      await preferences.write('key', 'value');
      return Object.fromEntries(await preferences.readAll());
    });

  it('can still save preferences after the browser has deleted the database', async () => {
    const { page } = await openDevice();
    const browser = await page.context().newCDPSession(page);
    const { origin } = new URL(page.url());
    await browser.send('Storage.clearDataForOrigin', { origin, storageTypes: 'indexeddb' });
    // Repeats the write and the read until both work, because the page may need a moment to notice
    // that its database is gone.
    await expect.poll(() => writeAndRead(page)).toEqual({ key: 'value' });
  });

  it('can still save preferences after a newer app version has upgraded the database', async () => {
    const { page } = await openDevice();
    await page.evaluate(
      (version) =>
        new Promise((resolve) => {
          // This succeeds only after the app has given up its own connection, since IndexedDB
          // holds back an upgrade while an older connection is open. Afterwards the app can't open
          // the database with its lower version any more.
          indexedDB.open('quon', version).onsuccess = resolve;
        }),
      NEWER_DATABASE_VERSION,
    );
    expect(await writeAndRead(page)).toEqual({ key: 'value' });
  });

  it('lets a newer app version upgrade the database, even if a frozen window still uses it', async () => {
    const { page } = await openDevice();
    const other = await page.context().newPage();
    // An empty page of the same origin, because databases are shared only within an origin. It
    // doesn't load the app, so it has no connection of its own that could block the upgrade.
    await other.route('**/newer', (route) => route.fulfill({ contentType: 'text/html', body: '' }));
    await other.goto(new URL('/newer', page.url()).href);
    const thawing = freezePage(page);
    const opening = other.evaluate(
      (version) =>
        new Promise((resolve) => {
          indexedDB.open('quon', version).onsuccess = () => resolve('opened');
        }),
      NEWER_DATABASE_VERSION,
    );
    // The upgrade has to win this race, which shows that it didn't wait for the window to thaw.
    expect(await Promise.race([opening, thawing])).toBe('opened');
    await thawing;
    // The thawed window must still be able to read. No preference was written, so it gets an empty
    // result instead of an error.
    expect(await page.evaluate(async () => (await window.device.preferences.readAll()).size)).toBe(0);
  });
});

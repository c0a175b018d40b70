/*
 * Tests the message store in a real browser, with its worker and files. The page offers
 * `window.messageStore`, and the tests call it through `page.evaluate`. `receive` stores messages
 * and leaves the store open in the page, while `readStore` opens the database, reads the totals
 * and closes it again. Between the two, the tests restart, kill or freeze the page, fill the disk,
 * or lock, damage or delete the files. What `readStore` returns afterwards shows what has
 * survived.
 */
import type { Page } from 'playwright-core';
import { expect, it, vi } from 'vitest';
import { startHost } from '../../host/hostForTests';
import { buildTestPage } from '../support/buildTestPage';
import { deleteFiles } from '../support/deleteFiles';
import { fillWithMedia, isCached } from '../support/fillWithMedia';
import { freezePage } from '../support/freezePage';
import { killPage } from '../support/killPage';
import { longTimeout } from '../support/longTimeout';
import { newPhone } from '../support/phone';

const files = buildTestPage(import.meta.dirname, 'messageStore.html');

async function openStorePage() {
  const opened = await newPhone({ address: `http://${await startHost({}, files)}/messageStore.html` });
  await untilReady(opened.page);
  return opened;
}

/** Opens a second page in the same browser, which uses the same files. */
async function openSecondPage(first: Page): Promise<Page> {
  // Pages of the same context and origin share their private files. A page in a new context would
  // start with empty storage.
  const second = await first.context().newPage();
  await second.goto(first.url());
  await untilReady(second);
  return second;
}

/**
 * The page's script sets this property when it runs. Calls made earlier would find it undefined.
 */
const untilReady = (page: Page) => page.waitForFunction(() => 'messageStore' in window);

/** Opens the database, stores messages with the sequence numbers 1 to `count`, and leaves it open. */
const receive = (page: Page, count: number) =>
  page.evaluate(async (count) => {
    const store = await window.messageStore.open();
    await store.call('receive', window.messageStore.packets(1, count));
    // The store can't be returned to the test, because `evaluate` passes on only serialised
    // values. A reload of the page loses it.
    window.messageStore.openStore = store;
  }, count);

/** Opens the database, and reads the sequence number of the last message and the unread count. */
const readStore = (page: Page) =>
  page.evaluate(async () => {
    const store = await window.messageStore.open();
    const last = await store.call('getMaxMessageSeq', window.messageStore.chat);
    const unread = await store.call('getUnreadCount');
    await store.close();
    return { last, unread };
  });

it('stored messages are still there after a restart of the app', async () => {
  const { page, restart } = await openStorePage();
  await receive(page, 3);
  await restart();
  await untilReady(page);
  expect(await readStore(page)).toEqual({ last: 3, unread: 3 });
});

it('a search finds stored messages', async () => {
  const { page } = await openStorePage();
  await receive(page, 3);
  const search = (keyword: string) =>
    page.evaluate((text) => window.messageStore.openStore!.call('search', text), keyword);
  // The match also checks the length of the array, so "message 2" must be the only result.
  expect(await search('message 2')).toMatchObject([{ searchableWord: 'message 2' }]);
  expect(await search('message 4')).toEqual([]);
});

it('a batch of messages is stored completely or not at all if the app is killed', async () => {
  const BATCH_SIZE = 50;
  const BATCH_COUNT = 100;
  let { page } = await openStorePage();
  // The second round starts with the files that the first kill left behind, so the database must
  // also remain usable.
  for (let round = 0; round < 2; round++) {
    const before = (await readStore(page)).last;
    await page.evaluate(
      async ({ before, size, count }) => {
        const { open, packets } = window.messageStore;
        const store = await open();
        const storeBatch = (index: number) => {
          // With 50 messages already stored, the batch with index 1 covers the numbers 101 to 150.
          const first = before + index * size + 1;
          return store.call('receive', packets(first, first + size - 1));
        };
        // Waiting for the first batch guarantees that at least 50 messages are stored before the
        // kill.
        await storeBatch(0);
        // The other 99 batches are sent without waiting, so that the kill happens while they are
        // being written.
        for (let index = 1; index < count; index++) void storeBatch(index);
      },
      { before, size: BATCH_SIZE, count: BATCH_COUNT },
    );
    page = await killPage(page);
    await untilReady(page);
    const { last, unread } = await readStore(page);
    expect(last).toBeGreaterThanOrEqual(before + BATCH_SIZE);
    // In the first round, all batches would end at 5000. A lower number proves that the kill
    // interrupted the work.
    expect(last).toBeLessThan(before + BATCH_COUNT * BATCH_SIZE);
    // Every batch ends at a multiple of 50, so a remainder would reveal a batch that was stored in
    // part.
    expect(last % BATCH_SIZE).toBe(0);
    // Nothing has been read, so the unread count must equal the last number. A difference would
    // mean that the two weren't saved together.
    expect(unread).toBe(last);
  }
});

it('the message database opens even while a closed page still locks the files', async () => {
  const { page } = await openStorePage();
  await receive(page, 3);
  expect((await readStore(page)).last).toBe(3);
  // Returns once the files are locked. They are freed one by one, with delays of 500 ms, 450 ms
  // and so on, so the next opening has to cope with locked files.
  await page.evaluate(() => window.messageStore.lockFiles());
  expect((await readStore(page)).last).toBe(3);
});

it('messages are stored in memory when the disk is full, and the app is notified', async () => {
  const { page } = await openStorePage();
  const browser = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  // A quota of one byte leaves no room for the database.
  await browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  const result = await page.evaluate(async () => {
    const { open, packets } = window.messageStore;
    let isDiskFullReported = false;
    const store = await open(() => {
      isDiskFullReported = true;
    });
    await store.call('receive', packets(1, 1));
    return { isDiskFullReported, unread: await store.call('getUnreadCount') };
  });
  expect(result).toEqual({ isDiskFullReported: true, unread: 1 });
});

it('messages are stored only in memory in browsers without a private file system', async () => {
  const { page } = await openStorePage();
  const missing = ['FileSystemSyncAccessHandle', 'FileSystemFileHandle', 'FileSystemDirectoryHandle'];
  // These statements are put in front of the worker's code, so the classes are gone before any of
  // it looks for them.
  const removal = missing.map((name) => `delete globalThis.${name};`).join('');
  await page.context().route(/worker[^/]*\.js/i, async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: removal + (await response.text()) });
  });
  await receive(page, 1);
  const unread = await page.evaluate(async () => {
    const store = window.messageStore.openStore!;
    const count = await store.call('getUnreadCount');
    await store.close();
    return count;
  });
  expect(unread).toBe(1);
  // Closing the store discards what it kept in memory. A count of 1 here would mean that the
  // message had reached the disk after all.
  expect((await readStore(page)).unread).toBe(0);
});

it.each([
  ['before the database is created', 0],
  ['while the database is in use', 3],
])('the oldest cached media are deleted if the disk gets full %s', async (_, earlierMessages) => {
  const { page, restart } = await openStorePage();
  // With 0, nothing is opened, so the disk is full before the database exists. With 3, the
  // messages 1 to 3 are received again below, and the last number is still 2000.
  if (earlierMessages > 0) await receive(page, earlierMessages);
  await fillWithMedia(page);
  await receive(page, 2000);
  // The restart clears the memory, so the 2000 messages can only come from the disk.
  await restart();
  await untilReady(page);
  expect((await readStore(page)).last).toBe(2000);
  expect(await isCached(page, 1)).toBe(false);
  // Media 20 must survive, because only as much as needed may be deleted, beginning with the
  // oldest.
  expect(await isCached(page, 20)).toBe(true);
});

/** Overwrites part of each file of the database. `start` is the position within the database. */
const damageFiles = (page: Page, start: number) =>
  page.evaluate(async (start) => {
    const damage = async (folder: FileSystemDirectoryHandle): Promise<void> => {
      for await (const entry of folder.values()) {
        if (entry.kind === 'directory') {
          await damage(entry);
        } else {
          // The first 4096 bytes contain the file's name and type, and the database follows.
          const file = await entry.createWritable({ keepExistingData: true });
          const data = new Uint8Array(20 * 4096).fill(7);
          // A `start` of 0 overwrites the beginning of the database. With 10 * 4096, writing
          // begins at byte 45056 of the file, and the database's header stays intact.
          await file.write({ type: 'write', position: 4096 + start, data });
          // The changes are written to a temporary copy, which replaces the file only on closing.
          await file.close();
        }
      }
    };
    await damage(await navigator.storage.getDirectory());
  }, start);

it.each([
  ['a damaged header', 0],
  ['damaged content', 10 * 4096],
])('a database with %s is replaced by an empty one', async (_, start) => {
  const { page, allowErrors } = await openStorePage();
  allowErrors(/SQLITE_CORRUPT/);
  await receive(page, 3);
  expect((await readStore(page)).unread).toBe(3);
  // The first attempt can fail, because the files stay locked for a moment after the database is closed.
  await vi.waitFor(() => damageFiles(page, start), longTimeout);
  expect((await readStore(page)).unread).toBe(0);
  // The replacement must accept messages too. A total of 2 rather than 5 shows that it started
  // empty.
  await receive(page, 2);
  expect((await readStore(page)).unread).toBe(2);
});

it('new messages are stored in memory after the browser has deleted the database', async () => {
  const { page, restart } = await openStorePage();
  await receive(page, 1000);
  // SQLite keeps the pages that it has read in memory. After a restart, it must read the files again.
  await restart();
  await untilReady(page);
  // The restart has lost the open store, so this opens it again without adding messages.
  await receive(page, 0);
  await deleteFiles(page);
  const unread = await page.evaluate(async () => {
    const { openStore, packets } = window.messageStore;
    // The search makes SQLite read the files, which brings the loss to light before new messages
    // arrive.
    await openStore!.call('search', 'message');
    await openStore!.call('receive', packets(1001, 1002));
    return openStore!.call('getUnreadCount');
  });
  // Only 1001 and 1002 are counted. The first 1000 messages went with the files.
  expect(unread).toBe(2);
});

it('a page loses access to the message database when another page opens the database', async () => {
  const { page } = await openStorePage();
  await receive(page, 1);
  const second = await openSecondPage(page);
  expect((await readStore(second)).last).toBe(1);
  const error = await page.evaluate(async () => {
    const store = window.messageStore.openStore!;
    // Waits until the store has noticed the takeover, so that the next call is certain to meet a
    // closed database.
    await store.closed;
    return store.call('getUnreadCount').catch((error: Error) => error.message);
  });
  expect(error).toBe('IM database is not open');
});

it('a page that the browser has frozen doesn’t lock the message database', async () => {
  const { page } = await openStorePage();
  await receive(page, 1);
  const second = await openSecondPage(page);
  const thawing = freezePage(page);
  // `thawing` isn't awaited yet, so the page is still frozen here. If the second page could read
  // only after the thaw, `thawing` would win the race and the match would fail.
  expect(await Promise.race([readStore(second), thawing])).toMatchObject({ last: 1 });
  await thawing;
  // The thawed page goes on with its old store object, without opening the store again itself.
  expect(await page.evaluate(() => window.messageStore.openStore!.call('getUnreadCount'))).toBe(1);
});

it('the message database can be opened again after an earlier attempt has failed', async () => {
  const { page, allowErrors } = await openStorePage();
  allowErrors(/sqlite3/);
  await receive(page, 1);
  // Simulate that the browser can't load the worker's code when the page continues.
  await page.context().route(/sqlite3.*wasm/, (request) => request.abort());
  await page.evaluate(async () => {
    // The event makes the store give up its database, so the call below has to load the worker's
    // code again, which the route prevents.
    document.dispatchEvent(new Event('freeze'));
    const store = window.messageStore.openStore!;
    await store.call('getUnreadCount').catch(() => {});
    await store.closed;
  });
  await page.context().unrouteAll();
  expect(await readStore(page)).toMatchObject({ last: 1 });
});

it('MobX observables can be saved in the message store', async () => {
  const { page } = await openStorePage();
  const channel = await page.evaluate(async () => {
    const { chat, observable, open } = window.messageStore;
    const store = await open();
    // An observable is a proxy, and the browser can't clone proxies when it sends data to a
    // worker. It has to be turned into plain data on the way.
    await store.call('saveChannels', [observable({ ...chat, extra: { draftText: 'hi' } })]);
    return store.call('getChannel', chat);
  });
  expect(channel).toMatchObject({ extra: { draftText: 'hi' } });
});

it('a failed write leaves the message store unchanged', async () => {
  const { page } = await openStorePage();
  const result = await page.evaluate(async () => {
    const { chat, open } = window.messageStore;
    const store = await open();
    // The first channel is valid and the second is null, so the call fails halfway. The first one
    // must not be stored either.
    const error = await store.call('saveChannels', [chat, null as never]).catch((error) => error.name);
    return { error, channel: await store.call('getChannel', chat) };
  });
  expect(result).toEqual({ error: 'Error', channel: undefined });
});

import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { startHost } from '../../host/hostForTests';
import { buildTestPage } from '../support/buildTestPage';
import { fillWithMedia, isCached } from '../support/fillWithMedia';
import { freezePage } from '../support/freezePage';
import { killPage } from '../support/killPage';
import { newPhone } from '../support/phone';

const BATCH = 50;

const files = buildTestPage(import.meta.dirname, 'messageStore.html');

async function openStorePage() {
  const opened = await newPhone({ address: `http://${await startHost({}, files)}/messageStore.html` });
  await ready(opened.page);
  return opened;
}

const ready = (page: Page) => page.waitForFunction(() => 'messageStore' in window);

/** Opens the account's database, and reads the number of messages and the unread count. */
const readStore = (page: Page) =>
  page.evaluate(async () => {
    const { store } = await window.messageStore.openWorkerStore('quon-1', 0);
    const last = await store.call('getMaxMessageSeq', { channelId: 'quon-2', channelType: 1 });
    const unread = await store.call('getUnreadCount');
    const hits = await store.call('search', 'message');
    await store.close();
    return { last, unread, hits: hits.length };
  });

const receive = (page: Page, count: number) =>
  page.evaluate(async (count) => {
    const { openWorkerStore, packet, range } = window.messageStore;
    const { store } = await openWorkerStore('quon-1', 0);
    await store.call(
      'receive',
      range(1, count).map((seq) => packet(seq)),
    );
  }, count);

it('messages are still there after the app was closed and opened again', async () => {
  const first = await openStorePage();
  await receive(first.page, 3);
  await first.restart();
  await ready(first.page);
  expect(await readStore(first.page)).toEqual({ last: 3, unread: 3, hits: 1 });
});

it('a batch of messages is stored completely or not at all if the app is killed', async () => {
  let { page } = await openStorePage();
  for (let round = 0; round < 2; round++) {
    const written = await page.evaluate(async (size) => {
      const { openWorkerStore, packet, range } = window.messageStore;
      const { store } = await openWorkerStore('quon-1', 0);
      const before = await store.call('getMaxMessageSeq', { channelId: 'quon-2', channelType: 1 });
      const write = (from: number) =>
        store.call(
          'receive',
          range(from, from + size - 1).map((seq) => packet(seq)),
        );
      await write(before + 1);
      for (let batch = 1; batch < 100; batch++) void write(before + 1 + batch * size);
      return before + size;
    }, BATCH);
    page = await killPage(page);
    await ready(page);
    const contents = await readStore(page);
    expect(contents.last).toBeGreaterThanOrEqual(written);
    expect(contents.last % BATCH).toBe(0);
    expect(contents.last).toBeLessThan(written + 99 * BATCH);
    expect(contents.unread).toBe(contents.last);
  }
});

it('the database opens although the worker of a closed page still locks its files', async () => {
  const { page } = await openStorePage();
  await receive(page, 3);
  expect((await readStore(page)).last).toBe(3);
  await page.evaluate(async () => void (await window.messageStore.lockFiles()));
  expect((await readStore(page)).last).toBe(3);
});

it('a full disk is reported, and messages are stored in memory until the page is closed', async () => {
  const { page } = await openStorePage();
  const browser = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  await browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  const contents = await page.evaluate(async () => {
    const { openWorkerStore, packet } = window.messageStore;
    let isDiskFullReported = false;
    const { store } = await openWorkerStore('quon-1', 0, () => (isDiskFullReported = true));
    await store.call('receive', [packet(1)]);
    return { isDiskFullReported, unread: await store.call('getUnreadCount') };
  });
  expect(contents).toEqual({ isDiskFullReported: true, unread: 1 });
});

it('messages are stored in memory in browsers without a private file system', async () => {
  const { page } = await openStorePage();
  const missing = ['FileSystemSyncAccessHandle', 'FileSystemFileHandle', 'FileSystemDirectoryHandle'];
  const removal = missing.map((name) => `delete globalThis.${name};`).join('');
  await page.context().route(/worker[^/]*\.js/i, async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: removal + (await response.text()) });
  });
  const [unread, later] = await page.evaluate(async () => {
    const { openWorkerStore, packet } = window.messageStore;
    const { store } = await openWorkerStore('quon-1', 0);
    await store.call('receive', [packet(1)]);
    const count = await store.call('getUnreadCount');
    await store.close();
    const next = await openWorkerStore('quon-1', 0);
    return [count, await next.store.call('getUnreadCount')];
  });
  expect({ unread, later }).toEqual({ unread: 1, later: 0 });
});

it.each([
  ['before the database is created', 0],
  ['while the database is in use', 3],
])('the oldest cached media are deleted if the disk gets full %s', async (_, earlierMessages) => {
  const { page, restart } = await openStorePage();
  if (earlierMessages > 0) await receive(page, earlierMessages);
  await fillWithMedia(page);
  await receive(page, 2000);
  await restart();
  await ready(page);
  expect((await readStore(page)).last).toBe(2000);
  expect([await isCached(page, 1), await isCached(page, 20)]).toEqual([false, true]);
});

it('a damaged database is replaced by an empty one', async () => {
  const { page } = await openStorePage();
  await receive(page, 3);
  expect((await readStore(page)).last).toBe(3);
  await page.evaluate(async () => {
    const damage = async (folder: FileSystemDirectoryHandle): Promise<void> => {
      for await (const entry of folder.values()) {
        if (entry.kind === 'directory') await damage(entry);
        else {
          // The first 4096 bytes contain the file's name and type, and the database follows.
          const file = await entry.createWritable({ keepExistingData: true });
          await file.write({ type: 'write', position: 4096, data: new Uint8Array(100).fill(7) });
          await file.close();
        }
      }
    };
    await damage(await navigator.storage.getDirectory());
  });
  expect((await readStore(page)).last).toBe(0);
  await receive(page, 2);
  expect((await readStore(page)).last).toBe(2);
});

it('a second page takes over the database, and the first page can’t use it any more', async () => {
  const first = await openStorePage();
  await first.page.evaluate(async () => {
    const { openWorkerStore, packet } = window.messageStore;
    const { store } = await openWorkerStore('quon-1', 0);
    await store.call('receive', [packet(1)]);
    window.messageStore.openStore = store;
  });
  const second = await first.page.context().newPage();
  await second.goto(first.page.url());
  await ready(second);
  expect((await readStore(second)).last).toBe(1);
  const refusal = await first.page.evaluate(async () => {
    const store = window.messageStore.openStore!;
    await store.closed;
    return store.call('getUnreadCount').catch((error: Error) => error.message);
  });
  expect(refusal).toBe('IM database is not open');
});

it('another page can open the database while the browser has frozen the first one, which can use it again later', async () => {
  const { page } = await openStorePage();
  await page.evaluate(async () => {
    const { openWorkerStore, packet } = window.messageStore;
    const { store } = await openWorkerStore('quon-1', 0);
    await store.call('receive', [packet(1)]);
    window.messageStore.openStore = store;
  });
  const other = await page.context().newPage();
  await other.goto(page.url());
  await ready(other);
  const thawing = freezePage(page);
  expect(await Promise.race([readStore(other), thawing])).toMatchObject({ last: 1 });
  await thawing;
  expect(await page.evaluate(() => window.messageStore.openStore!.call('getUnreadCount'))).toBe(1);
});

it('the database can be opened again after a frozen page has failed to reopen it', async () => {
  const { page, errors } = await openStorePage();
  await page.evaluate(async () => {
    const { openWorkerStore, packet } = window.messageStore;
    const { store } = await openWorkerStore('quon-1', 0);
    await store.call('receive', [packet(1)]);
    window.messageStore.openStore = store;
  });
  // The worker's code may no longer be in the browser's cache when the page continues.
  await page.context().route(/sqlite3.*wasm/, (request) => request.abort());
  await page.evaluate(async () => {
    document.dispatchEvent(new Event('freeze'));
    const store = window.messageStore.openStore!;
    await store.call('getUnreadCount').catch(() => {});
    await store.closed;
  });
  await page.context().unrouteAll();
  expect(await readStore(page)).toMatchObject({ last: 1 });
  errors.length = 0;
});

it('the message store accepts observable records, and rolls back an operation that fails', async () => {
  const { page } = await openStorePage();
  const contents = await page.evaluate(async () => {
    const { observable, openWorkerStore } = window.messageStore;
    const { store } = await openWorkerStore('quon-1', 0);
    const ann = observable({ channelId: 'ann', channelType: 1, extra: { draftText: 'hi' } });
    const bob = { channelId: 'bob', channelType: 1 };
    await store.call('saveChannels', [ann]);
    const failure = await store.call('saveChannels', [bob, null as never]).catch((error) => error.name);
    return { ann: await store.call('getChannel', ann), bob: await store.call('getChannel', bob), failure };
  });
  expect(contents).toMatchObject({ ann: { extra: { draftText: 'hi' } }, bob: undefined, failure: 'Error' });
});

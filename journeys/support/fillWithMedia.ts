import type { Page } from 'playwright-core';

const FILES = 20;
const FREE_BYTES = 100_000;

/**
 * Fills the phone's storage with cached media, so that only small files still fit. The oldest file is
 * `/media/1`.
 */
export async function fillWithMedia(page: Page): Promise<void> {
  const usage = await page.evaluate(async (files) => {
    const today = Math.floor(Date.now() / (24 * 60 * 60 * 1000));
    const cache = await caches.open(`media of day ${today}`);
    for (let n = 1; n <= files; n++) await cache.put(`/media/${n}`, new Response(new Uint8Array(1_000_000)));
    return (await navigator.storage.estimate()).usage!;
  }, FILES);
  const browser = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  await browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage + FREE_BYTES });
  // The browser remembers the old quota for open IndexedDB databases, so delete them.
  await browser.send('Storage.clearDataForOrigin', { origin, storageTypes: 'indexeddb' });
}

export const isCached = (page: Page, file: number): Promise<boolean> =>
  page.evaluate(async (path) => (await caches.match(path)) !== undefined, `/media/${file}`);

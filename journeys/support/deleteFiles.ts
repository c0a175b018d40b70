import type { Page } from 'playwright-core';

/**
 * Deletes the files of the message database while they are open, as browsers do with private windows after a
 * while.
 */
export async function deleteFiles(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  await browser.send('Storage.clearDataForOrigin', { origin, storageTypes: 'file_systems' });
  await browser.detach();
}

import type { Page } from 'playwright-core';

/** Kills the page's process without any event, as phones do with apps. Returns a new page at the same URL. */
export async function killPage(page: Page): Promise<Page> {
  const context = page.context();
  const address = page.url();
  const devTools = await context.newCDPSession(page);
  const crashed = page.waitForEvent('crash');
  void devTools.send('Page.crash').catch(() => {});
  await crashed;
  await page.close();
  const newPage = await context.newPage();
  await newPage.goto(address);
  return newPage;
}

import type { Page } from 'playwright-core';

/** Ends the page's process without a warning, as phones do to apps. Returns a new page at the same address. */
export async function killPage(page: Page): Promise<Page> {
  const context = page.context();
  const address = page.url();
  const browser = await context.newCDPSession(page);
  const crashed = page.waitForEvent('crash');
  void browser.send('Page.crash').catch(() => {});
  await crashed;
  await page.close();
  const next = await context.newPage();
  await next.goto(address);
  return next;
}

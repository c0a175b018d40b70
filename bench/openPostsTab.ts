import type { Page } from 'playwright-core';
import { testAccounts } from '../backend/seed/demoAccounts';
import { openBrowser } from '../journeys/support/browser';
import { storeLogin } from '../journeys/support/signIn';
import type { TestServers } from '../scripts/testServers';

/** Opens the app with the public posts. */
export async function openPostsTab({ app, gateway }: TestServers, account = testAccounts[0]!): Promise<Page> {
  const browser = await openBrowser();
  const context = await browser.newContext({
    viewport: { width: 375, height: 812 },
    deviceScaleFactor: 2,
    hasTouch: true,
  });
  // tsx adds calls of this function, also to functions that run in the page.
  await context.addInitScript('globalThis.__name = (named) => named');
  const page = await context.newPage();
  await page.goto(app);
  await storeLogin(page, gateway, account);
  await page.goto('about:blank');
  await page.goto(app);
  // A tap, not a click: with a mouse on the page, the browser would check what is under it in each scrolled
  // frame.
  await page.getByTestId('tab_post').tap();
  await page.locator('[data-testid^=fall_post_] img').first().waitFor();
  return page;
}

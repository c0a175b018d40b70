import type { Page } from 'playwright-core';
import { testAccounts } from '../backend/seed/demoAccounts';
import { openBrowser } from '../journeys/support/browser';
import { signInAt } from '../journeys/support/signIn';
import type { TestServers } from '../scripts/testServers';

/** A phone whose user looks at everybody's posts. */
export async function openPostsTab(
  { app, gateway }: TestServers,
  account = testAccounts[0]!,
): Promise<Page> {
  const browser = await openBrowser();
  const context = await browser.newContext({
    viewport: { width: 375, height: 812 },
    deviceScaleFactor: 2,
    hasTouch: true,
  });
  // The compiler names functions through this, also those that run in the page.
  await context.addInitScript('globalThis.__name = (named) => named');
  const page = await context.newPage();
  await page.goto(app);
  await signInAt(page, gateway, account);
  await page.goto('about:blank');
  await page.goto(app);
  // A mouse would be looked for under each frame that scrolls; phones have none.
  await page.getByTestId('tab_post').tap();
  await page.locator('[data-testid^=fall_post_] img').first().waitFor();
  return page;
}

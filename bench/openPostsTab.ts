import type { Page } from 'playwright-core';
import { testAccounts } from '../backend/seed/demoAccounts';
import type { TestServers } from '../scripts/testServers';
import { openApp, openPhone } from './openApp';

/** Opens the app in English, on the tab with the public posts. */
export async function openPostsTab(servers: TestServers, account = testAccounts[0]!): Promise<Page> {
  const page = await openPhone({ locale: 'en' });
  await openApp(servers, page, account);
  // A tap, not a click: with a mouse pointer on the page, the
  // browser would run a hit test in each frame while scrolling.
  await page.getByTestId('tab_post').tap();
  await page.locator('[data-testid^=fall_post_] img').first().waitFor();
  return page;
}

import type { Page } from 'playwright-core';
import { testAccounts } from '../backend/seed/demoAccounts';
import type { TestServers } from '../scripts/testServers';
import { openApp, openPhone } from './openApp';

/** Opens the app in English, with the public posts. */
export async function openPostsTab(servers: TestServers, account = testAccounts[0]!): Promise<Page> {
  const page = await openPhone({ locale: 'en' });
  await openApp(servers, page, account);
  // A tap, not a click: with a mouse on the page, the browser would check what is under it in each scrolled
  // frame.
  await page.getByTestId('tab_post').tap();
  await page.locator('[data-testid^=fall_post_] img').first().waitFor();
  return page;
}

import type { Locator, Page } from 'playwright-core';
import { untilStill } from './untilStill';

/**
 * Waits until a user's page has loaded and slid in. Playwright scrolls to buttons that are still moving, which
 * can put them behind the page's title bar.
 */
export async function waitForUserPage(page: Page): Promise<Locator> {
  const home = page.getByTestId('user_home').last();
  await home.getByTestId('follow').waitFor();
  await untilStill(page);
  return home;
}

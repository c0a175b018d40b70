import { type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { testAccounts } from '../backend/seed/demoAccounts';
import { launchOptions, openBrowser } from '../journeys/support/browser';
import { storeLogin } from '../journeys/support/signIn';
import type { TestServers } from '../scripts/testServers';

/** Options for clicks: a real tap takes about 60 ms. */
export const TAP = { delay: 60 };

interface PhoneOptions extends BrowserContextOptions {
  /**
   * A folder for the browser's data. Without a folder, the browser keeps the data in memory, where the app's
   * database is slower.
   */
  profile?: string;
  /** Path of an MJPEG file that the simulated camera plays. */
  cameraVideo?: string;
}

/** Opens an empty page on a simulated phone, which is set to Chinese by default. */
export async function openPhone({ profile, cameraVideo, ...options }: PhoneOptions = {}): Promise<Page> {
  const phone = {
    viewport: { width: 375, height: 812 },
    deviceScaleFactor: 2,
    hasTouch: true,
    locale: 'zh-CN',
    ...options,
  };
  const context = profile
    ? await chromium.launchPersistentContext(profile, { ...launchOptions(cameraVideo), ...phone })
    : await (await openBrowser(cameraVideo)).newContext(phone);
  // tsx inserts calls to `__name` into all functions, so functions that run in the page need this definition.
  await context.addInitScript('globalThis.__name = (named) => named');
  return context.newPage();
}

/** Opens the app for a user who has logged in and seen all guides before. */
export async function openApp(
  { app, gateway }: TestServers,
  page: Page,
  account = testAccounts[0]!,
): Promise<void> {
  await page.goto(app);
  await storeLogin(page, gateway, account);
  await restartApp(app, page);
}

export async function restartApp(app: string, page: Page): Promise<void> {
  await page.goto('about:blank');
  await page.goto(app);
}

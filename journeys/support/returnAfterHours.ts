import type { Page } from 'playwright-core';

/** Makes the app believe that it was in the background for eight hours. */
export const returnAfterHours = (page: Page) =>
  page.evaluate(() => {
    document.dispatchEvent(new Event('freeze'));
    const { now } = Date;
    Date.now = () => now() + 8 * 60 * 60_000;
    document.dispatchEvent(new Event('resume'));
  });

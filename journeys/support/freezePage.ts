import type { Page } from 'playwright-core';

/** Freezes the page for three seconds, as browsers do with pages in the background. */
export const freezePage = (page: Page) =>
  page.evaluate(() => {
    document.dispatchEvent(new Event('freeze'));
    for (const end = performance.now() + 3000; performance.now() < end; );
    return 'thawed';
  });

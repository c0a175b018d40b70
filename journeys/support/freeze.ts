import type { Page } from 'playwright-core';

/** As browsers do to a page that was long in the background: it is told, and then stands still for three seconds. */
export const freeze = (page: Page) =>
  page.evaluate(() => {
    document.dispatchEvent(new Event('freeze'));
    for (const end = performance.now() + 3000; performance.now() < end; );
    return 'thawed';
  });

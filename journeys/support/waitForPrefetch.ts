import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { longTimeout } from './longTimeout';

/** Waits until the app has loaded code that it needs offline. `name` is a part of the file's URL. */
export const waitForPrefetch = (page: Page, name: string) =>
  expect
    .poll(
      () =>
        page.evaluate(
          (part) => performance.getEntriesByType('resource').some((file) => file.name.includes(part)),
          name,
        ),
      longTimeout,
    )
    .toBe(true);

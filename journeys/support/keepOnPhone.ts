import type { Page } from 'playwright-core';

/** Puts values into the phone's preferences, also where the app never ran; it reads them at its next start. */
export async function keepOnPhone(page: Page, values: Record<string, unknown>): Promise<void> {
  await page.evaluate(
    async (texts) => {
      const isNew = (await indexedDB.databases()).length === 0;
      // An early version of the database: the app adds what has come since.
      const opening = indexedDB.open('quon', isNew ? 2 : undefined);
      opening.onupgradeneeded = () => {
        for (const table of ['identity', 'preferences']) opening.result.createObjectStore(table);
      };
      await new Promise((resolve) => {
        opening.onsuccess = resolve;
      });
      const change = opening.result.transaction('preferences', 'readwrite');
      for (const [key, text] of texts) change.objectStore('preferences').put(text, key);
      await new Promise((resolve) => {
        change.oncomplete = resolve;
      });
      opening.result.close();
    },
    Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)] as const),
  );
}

import type { Page } from 'playwright-core';

/** Writes values into the app's database, which needn't exist yet. The app reads them when it starts. */
export async function storePreferences(page: Page, values: Record<string, unknown>): Promise<void> {
  await page.evaluate(
    async (entries) => {
      const isNew = (await indexedDB.databases()).length === 0;
      // A new database gets an early version of the schema, which the app upgrades.
      const opening = indexedDB.open('quon', isNew ? 2 : undefined);
      opening.onupgradeneeded = () => {
        for (const table of ['identity', 'preferences']) opening.result.createObjectStore(table);
      };
      await new Promise((resolve) => {
        opening.onsuccess = resolve;
      });
      const transaction = opening.result.transaction('preferences', 'readwrite');
      for (const [key, json] of entries) transaction.objectStore('preferences').put(json, key);
      await new Promise((resolve) => {
        transaction.oncomplete = resolve;
      });
      opening.result.close();
    },
    Object.entries(values).map(([key, value]) => [key, JSON.stringify(value)] as const),
  );
}

/*
 * Checks the id while the storage is empty and rejects every write: the first call has to create
 * 16 hex digits, and the second has to repeat them from memory.
 */
import { expect, it } from 'vitest';
import { QuonChannel } from './info';

it("getAndroidId returns the same id while the app runs, even if the id can't be stored", async () => {
  const channel = new QuonChannel({
    readAll: async () => new Map(),
    write: async () => {
      throw new DOMException('', 'QuotaExceededError');
    },
    remove: async () => {},
  });
  const id = await channel.getAndroidId();
  expect(id).toMatch(/^[\da-f]{16}$/);
  expect(await channel.getAndroidId()).toBe(id);
});

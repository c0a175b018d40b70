import { expect, it } from 'vitest';
import { QuonChannel } from './info';

it('names the phone alike as long as the app runs, also when there is no space left to keep the name', async () => {
  const channel = new QuonChannel({
    readAll: async () => new Map(),
    write: async () => {
      throw new DOMException('', 'QuotaExceededError');
    },
    remove: async () => {},
  });
  const name = await channel.getAndroidId();
  expect(name).toMatch(/^[\da-f]{16}$/);
  expect(await channel.getAndroidId()).toBe(name);
});

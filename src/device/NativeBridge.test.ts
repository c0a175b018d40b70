/*
 * Checks that NativeBridge swallows a failed write and keeps its id in memory.
 */
import { expect, it } from 'vitest';
import { NativeBridge } from './NativeBridge';

it('getAndroidId returns the same id on each call, even if the id can’t be stored', async () => {
  const nativeBridge = new NativeBridge({
    readAll: async () => new Map(),
    write: async () => {
      throw new DOMException('', 'QuotaExceededError');
    },
    remove: async () => {},
  });
  const id = await nativeBridge.getAndroidId();
  // Eight random bytes, each padded to two hex digits, give 16 characters.
  expect(id).toMatch(/^[\da-f]{16}$/);
  expect(await nativeBridge.getAndroidId()).toBe(id);
});

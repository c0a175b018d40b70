import { expect, it, vi } from 'vitest';
import { permissions } from './permissions';

it.each([
  ['NotAllowedError', false],
  ['NotFoundError', true],
  ['NotReadableError', true],
])('a first question that ends with %s is an answer only where the user gave it', async (name, isAllowed) => {
  const getUserMedia = () => Promise.reject(new DOMException('', name));
  vi.stubGlobal('navigator', {
    permissions: { query: async () => ({ state: 'prompt' }) },
    mediaDevices: { getUserMedia },
  });
  expect(await permissions.camera()).toBe(isAllowed);
});

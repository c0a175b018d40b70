import { expect, it, vi } from 'vitest';
import { permissions } from './permissions';

it.each([
  ['NotAllowedError', false],
  ['NotFoundError', true],
  ['NotReadableError', true],
])('the camera permission after a prompt that failed with %s is %s', async (name, isAllowed) => {
  const getUserMedia = () => Promise.reject(new DOMException('', name));
  vi.stubGlobal('navigator', {
    permissions: { query: async () => ({ state: 'prompt' }) },
    mediaDevices: { getUserMedia },
  });
  expect(await permissions.camera()).toBe(isAllowed);
});

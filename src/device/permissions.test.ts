import { expect, it, vi } from 'vitest';
import { permissions } from './permissions';

it.each([
  { situation: 'the user refuses', errorName: 'NotAllowedError', isAllowed: false },
  { situation: 'the phone has no camera', errorName: 'NotFoundError', isAllowed: true },
  { situation: 'another app is using the camera', errorName: 'NotReadableError', isAllowed: true },
])('permissions.camera resolves to $isAllowed if $situation', async ({ errorName, isAllowed }) => {
  const getUserMedia = () => Promise.reject(new DOMException('', errorName));
  vi.stubGlobal('navigator', {
    permissions: { query: async () => ({ state: 'prompt' }) },
    mediaDevices: { getUserMedia },
  });
  expect(await permissions.camera()).toBe(isAllowed);
});

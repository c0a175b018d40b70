/*
 * Checks which errors of a failed camera request count as a refusal.
 */
import { expect, it, vi } from 'vitest';
import { permissions } from './permissions';

it.each([
  [false, 'the user refuses', 'NotAllowedError'],
  [true, 'the phone has no camera', 'NotFoundError'],
  [true, 'another app is using the camera', 'NotReadableError'],
])('permissions.camera resolves to %s if %s', async (isAllowed, _, errorName) => {
  const getUserMedia = () => Promise.reject(new DOMException('', errorName));
  // With `prompt`, the result depends on `getUserMedia`. Any other state would decide it without
  // opening the camera.
  vi.stubGlobal('navigator', {
    permissions: { query: async () => ({ state: 'prompt' }) },
    mediaDevices: { getUserMedia },
  });
  expect(await permissions.camera()).toBe(isAllowed);
});

import { afterEach, expect, it, vi } from 'vitest';
import { camera } from './camera';

afterEach(() => void vi.unstubAllGlobals());

it('takes photos during a call, which has the microphone, but never without leave', async () => {
  const picture = {};
  const refusal = { name: 'NotReadableError' };
  const getUserMedia = vi.fn(async ({ audio }: MediaStreamConstraints) => {
    if (audio) throw new DOMException('', refusal.name);
    return picture;
  });
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  expect(await camera.open('back', { sound: true })).toBe(picture);
  refusal.name = 'NotAllowedError';
  await expect(camera.open('back', { sound: true })).rejects.toThrow();
});

import { afterEach, expect, it, vi } from 'vitest';
import { camera } from './camera';

afterEach(() => void vi.unstubAllGlobals());

it('the camera opens without sound if the microphone is in use, but not if permission is denied', async () => {
  const picture = {};
  const error = { name: 'NotReadableError' };
  const getUserMedia = vi.fn(async ({ audio }: MediaStreamConstraints) => {
    if (audio) throw new DOMException('', error.name);
    return picture;
  });
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  expect(await camera.open('back', { sound: true })).toBe(picture);
  error.name = 'NotAllowedError';
  await expect(camera.open('back', { sound: true })).rejects.toThrow();
});

it('camera.lost resolves when only the microphone is disconnected', async () => {
  const [picture, sound] = [new EventTarget(), new EventTarget()];
  const stream = { getVideoTracks: () => [picture], getTracks: () => [picture, sound] };
  const lost = camera.lost(stream as unknown as MediaStream);
  sound.dispatchEvent(new Event('ended'));
  await expect(lost).resolves.toBeUndefined();
});

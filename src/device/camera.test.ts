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

it('is lost with its microphone, too, as with a headset: it would record no more videos', async () => {
  const [picture, sound] = [new EventTarget(), new EventTarget()];
  const stream = { getVideoTracks: () => [picture], getTracks: () => [picture, sound] };
  const lost = camera.lost(stream as unknown as MediaStream);
  sound.dispatchEvent(new Event('ended'));
  await expect(lost).resolves.toBeUndefined();
});

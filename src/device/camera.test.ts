/*
 * Checks how the camera copes with a failing microphone: when opening falls back to a silent
 * picture, when it gives up, and how a lost track is noticed. Stubs replace the browser's media
 * devices and streams.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { camera } from './camera';

/**
 * The test compares this object by identity, so its content doesn't matter.
 */
const videoOnly = {};

/** Simulates a phone whose camera opens, but whose microphone fails with this error. */
function stubMicrophoneError(name: string): void {
  const getUserMedia = async ({ audio }: MediaStreamConstraints) => {
    // Only requests with audio fail, so a second attempt without sound succeeds.
    if (audio) throw new DOMException('', name);
    return videoOnly;
  };
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
}

afterEach(() => void vi.unstubAllGlobals());

describe('the camera', () => {
  it('opens without sound if another app is using the microphone', async () => {
    stubMicrophoneError('NotReadableError');
    expect(await camera.open('back', { sound: true })).toBe(videoOnly);
  });

  it('doesn’t open if the user denies access to the microphone', async () => {
    stubMicrophoneError('NotAllowedError');
    await expect(camera.open('back', { sound: true })).rejects.toMatchObject({ name: 'NotAllowedError' });
  });

  it('reports a lost stream when the microphone is disconnected', async () => {
    const [picture, sound] = [new EventTarget(), new EventTarget()];
    const stream = { getVideoTracks: () => [picture], getTracks: () => [picture, sound] };
    const lost = camera.untilLost(stream as unknown as MediaStream);
    // The video track never ends here, so this passes only if untilLost watches the audio track
    // too.
    sound.dispatchEvent(new Event('ended'));
    await expect(lost).resolves.toBeUndefined();
  });
});

/*
 * Feeds FaceScan made-up nose positions and checks whether it recognizes a nod. The camera and the
 * face detection are mocked: frames are empty objects, and the position depends only on the
 * frame's number. The tests never call `startMeasuring`, so every frame counts from the start.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { createDeferred } from '@/app/createDeferred';
import { camera } from '@/device/camera';
import type { Face } from './Face';
import { FaceScan } from './FaceScan';
import { findFace } from './findFace';

vi.mock('@/device/camera', () => ({ camera: { frames: vi.fn() } }));
vi.mock('./findFace', () => ({ findFace: vi.fn() }));

/** The nose's position in a frame, or undefined if the frame shows no face. */
type NoseInFrame = (frame: number) => number | undefined;

/** Scans until the given number of frames is processed, and returns whether the face has nodded. */
async function scan(frameCount: number, noseInFrame: NoseInFrame): Promise<boolean> {
  const faceScan = new FaceScan();
  let frame = 0;
  vi.mocked(camera.frames).mockReturnValue({
    read: async () => ({ value: {} as VideoFrame }),
    cancel: async () => {},
  });
  vi.mocked(findFace).mockImplementation(async () => {
    const nosePosition = noseInFrame(frame++);
    // Ends the scan while the last requested frame is being processed. With a `frameCount` of 2,
    // `track` still continues until it has processed its minimum of 6.
    if (frame === frameCount) faceScan.end();
    return nosePosition === undefined ? undefined : ({ nosePosition } as Face);
  });
  await faceScan.track({} as MediaStream);
  return faceScan.hasNodded;
}

/**
 * Swings between 0.33 and 0.47, a range of 0.14. Even the 6 frames of a slow phone go from 0.4 to
 * about 0.47, which exceeds the minimum nod of 0.06.
 */
const nod = (frame: number) => 0.4 + 0.07 * Math.sin(frame / 3);

// A missing face in every fourth frame leaves 30 positions of 40, which is enough. The moving
// photo yields only 5, fewer than half, so it is rejected although those positions differ by more
// than 0.06.
it.each<[title: string, frameCount: number, NoseInFrame, hasNodded: boolean]>([
  ['accepts a face that nods', 40, nod, true],
  ['accepts a nodding face that isn’t always in the picture', 40, (i) => (i % 4 ? nod(i) : undefined), true],
  ['rejects a photo', 40, () => 0.4, false],
  ['rejects a photo that moves past the camera', 40, (i) => (i < 5 ? nod(i) : undefined), false],
  ['accepts a nodding face on a slow phone', 2, nod, true],
  ['rejects a photo on a slow phone', 2, () => 0.4, false],
])('FaceScan %s', async (_, frameCount, noseInFrame, hasNodded) => {
  expect(await scan(frameCount, noseInFrame)).toBe(hasNodded);
});

it('FaceScan ends if the system mutes the camera', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const pendingRead = createDeferred<{ value?: VideoFrame }>();
  vi.mocked(camera.frames).mockReturnValue({
    read: () => pendingRead.promise,
    // Like a real reader, the fake completes its pending read without a frame when it is
    // cancelled.
    cancel: async () => pendingRead.resolve({}),
  });
  const faceScan = new FaceScan();
  const tracking = faceScan.track({} as MediaStream);
  faceScan.end();
  // `end` alone can't stop the scan, because it is still waiting for a frame. The 10 seconds
  // exceed the frame timeout of 5 seconds, which cancels the read.
  await vi.advanceTimersByTimeAsync(10_000);
  await tracking;
  expect(faceScan.hasNodded).toBe(false);
});

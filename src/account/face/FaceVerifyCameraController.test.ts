/*
 * Runs the face verification through whole attempts with a fake camera, fake face detection and
 * fake timers. Each test opens the page, advances the clock past an attempt, and compares the
 * titles of the dialogs shown so far. Failures are injected by deactivating the stream or by
 * making a single mocked call fail. FaceScan itself isn't mocked, so the nod is really measured.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createDeferred } from '@/app/createDeferred';
import type { Services } from '@/app/services';
import { camera } from '@/device/camera';
import { uploadImage } from '@/media/upload/uploadImage';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { FaceVerifyCameraController } from './FaceVerifyCameraController';
import { fetchFaceModels } from './findFace';

/**
 * A fake camera whose stream also serves as its frames. They show a nodding face while the stream is active.
 */
vi.mock('@/device/camera', () => ({
  camera: {
    open: vi.fn(async () => ({ active: true })),
    // Changes the stream object itself, so frames that refer to it stop showing a face too.
    stop: (stream: MediaStream) => Object.assign(stream, { active: false }),
    // Each frame is the stream itself and arrives after 50 ms of fake time, so a test controls the
    // number of frames by advancing the clock.
    frames: (value: MediaStream) => ({
      read: () => new Promise((resolve) => setTimeout(resolve, 50, { value })),
      cancel: async () => {},
    }),
    captureFrame: vi.fn(async (stream: MediaStream) => stream),
  },
}));
vi.mock('@/device/permissions', () => ({ permissions: { camera: async () => false } }));
vi.mock('@/media/upload/uploadImage', () => ({ uploadImage: vi.fn() }));
vi.mock('./findFace', () => ({
  fetchFaceModels: vi.fn(async () => {}),
  // The fake clock also drives `Date.now()`, so the nose moves between frames, by far more than a
  // nod requires. An inactive stream gives an incomplete face.
  findFace: async ({ active }: MediaStream) => ({ isComplete: active, nosePosition: Math.sin(Date.now()) }),
}));
vi.mock('@/ui_kit/dialogs/showConfirmDialog', () => ({ showConfirmDialog: vi.fn() }));

beforeEach(() => {
  vi.useFakeTimers();
  // Hands the picture back unchanged, so a captured photo still has the `active` flag that the
  // fake `findFace` reads.
  vi.stubGlobal('createImageBitmap', async (picture: object) => picture);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Opens the camera page. `dialogTitles` lists the dialogs that the page has shown. The user confirms the
 * first dialog, and leaves the next one open.
 */
function openCameraPage() {
  const dialogTitles: unknown[] = [];
  vi.mocked(showConfirmDialog).mockImplementation(async (options) => {
    dialogTitles.push(options?.title);
    // The promise that never resolves holds the controller at its second dialog, so it can't start
    // further attempts and add more titles.
    return dialogTitles.length === 1 || new Promise(() => {});
  });
  // Treats the app as visible at once and returns what `begin` returns, which `openCameraPage`
  // hands out as `leaveApp`.
  const lifecycle = { whileVisible: (begin: () => unknown) => begin() };
  const services = { device: { lifecycle }, reportError: vi.fn() } as unknown as Services;
  // Its signal stands for the lifetime of the page; `closePage` aborts it.
  const page = new AbortController();
  const verification = new FaceVerifyCameraController(services, page.signal, () => {});
  const leaveApp = verification.onVisible();
  const returnToApp = () => verification.onVisible();
  return { verification, dialogTitles, leaveApp, returnToApp, closePage: () => page.abort() };
}

describe('the face verification', () => {
  it('starts the countdown only when the face detection has loaded', async () => {
    const loading = createDeferred<void>();
    // Only this test holds the loading back; in the others, the models are ready immediately.
    vi.mocked(fetchFaceModels).mockReturnValueOnce(loading.promise);
    const { verification, dialogTitles } = openCameraPage();
    await vi.advanceTimersByTimeAsync(40_000);
    expect(verification.countdown).toBeUndefined();
    loading.resolve();
    // 7 seconds are enough for a complete attempt, from the countdown to the first dialog.
    await vi.advanceTimersByTimeAsync(7000);
    expect(dialogTitles[0]).toBe('faceScanDone');
  });

  it('reopens a camera that the system has stopped', async () => {
    const { verification, dialogTitles } = openCameraPage();
    await vi.advanceTimersByTimeAsync(1000);
    // Without an active stream, the attempt finds no face. Confirming that dialog starts the
    // second attempt, which succeeds only with a newly opened camera.
    Object.assign(verification.stream!, { active: false });
    await vi.advanceTimersByTimeAsync(15_000);
    expect(dialogTitles).toEqual(['faceNotDetected', 'faceScanDone']);
  });

  it('says that the camera permission is missing if the user has revoked it during an attempt', async () => {
    const { verification, dialogTitles } = openCameraPage();
    await vi.advanceTimersByTimeAsync(1000);
    Object.assign(verification.stream!, { active: false });
    // The first `open` has already succeeded, so this rejection hits the reopening in the second
    // attempt.
    vi.mocked(camera.open).mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
    await vi.advanceTimersByTimeAsync(15_000);
    expect(dialogTitles).toEqual(['faceNotDetected', 'permissionNeeded']);
  });

  it('succeeds even if the camera fails to take one of the photos', async () => {
    // Only the first capture fails; the later ones return the stream as usual.
    vi.mocked(camera.captureFrame).mockRejectedValueOnce(new DOMException('', 'InvalidStateError'));
    const { dialogTitles } = openCameraPage();
    await vi.advanceTimersByTimeAsync(7000);
    expect(dialogTitles[0]).toBe('faceScanDone');
  });

  it('doesn’t start again behind an open dialog when the user returns to the app', async () => {
    const { dialogTitles, leaveApp, returnToApp } = openCameraPage();
    await vi.advanceTimersByTimeAsync(7000);
    // A copy is needed because `dialogTitles` keeps growing. Comparing the array with itself would
    // pass even if new dialogs appeared.
    const openDialogs = [...dialogTitles];
    leaveApp();
    returnToApp();
    await vi.advanceTimersByTimeAsync(7000);
    expect(dialogTitles).toEqual(openDialogs);
  });

  // In both cases, confirming the first dialog starts the upload. When it fails, the open page
  // shows the same dialog again, while the closed page adds nothing.
  it.each([
    [
      'offers to submit the same photo again if the upload fails',
      { isPageOpen: true, dialogs: ['faceScanDone', 'faceScanDone'] },
    ],
    [
      'shows no dialog if the upload fails after the session has ended',
      { isPageOpen: false, dialogs: ['faceScanDone'] },
    ],
  ])('%s', async (_, { isPageOpen, dialogs }) => {
    // Keeps the upload pending, so the page can be closed before the failure arrives.
    const upload = createDeferred<string>();
    vi.mocked(uploadImage).mockReturnValueOnce(upload.promise);
    const { dialogTitles, closePage } = openCameraPage();
    await vi.advanceTimersByTimeAsync(7000);
    // Makes sure that the upload has started; otherwise, the second case could pass without
    // testing a failed upload.
    expect(uploadImage).toHaveBeenCalled();
    if (!isPageOpen) closePage();
    upload.reject(new Error('The network failed'));
    await vi.advanceTimersByTimeAsync(100);
    expect(dialogTitles).toEqual(dialogs);
  });
});

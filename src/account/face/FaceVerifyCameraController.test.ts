import { expect, it, vi } from 'vitest';
import type { Services } from '@/app/services';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { FaceVerifyCameraController } from './FaceVerifyCameraController';

/**
 * A fake camera whose stream also serves as its frames. They show a nodding face while the stream is active.
 */
vi.mock('@/device/camera', () => ({
  camera: {
    open: vi.fn(async () => ({ active: true })),
    frames: (value: MediaStream) => ({
      read: () => new Promise((resolve) => setTimeout(resolve, 50, { value })),
      cancel: async () => {},
    }),
    takePicture: async (stream: MediaStream) => stream,
  },
}));
vi.mock('./findFace', () => ({
  findFace: async ({ active }: MediaStream) => ({ isComplete: active, nosePosition: Math.sin(Date.now()) }),
}));
vi.mock('@/ui_kit/dialogs/showConfirmDialog', () => ({ showConfirmDialog: vi.fn() }));

it('the face verification reopens a camera that the system has stopped', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('createImageBitmap', async (picture: object) => picture);
  const dialogTitles: unknown[] = [];
  vi.mocked(showConfirmDialog).mockImplementation(async (options) => {
    dialogTitles.push(options?.title);
    return dialogTitles.length === 1 || new Promise(() => {});
  });
  const lifecycle = { whileVisible: (begin: () => unknown) => begin() };
  const services = { device: { lifecycle }, reportError: vi.fn() } as unknown as Services;
  const verification = new FaceVerifyCameraController(services, new AbortController().signal, () => {});
  verification.onVisible();
  await vi.advanceTimersByTimeAsync(1000);
  Object.assign(verification.stream!, { active: false });
  await vi.advanceTimersByTimeAsync(15_000);
  expect(dialogTitles).toEqual(['faceNotDetected', 'faceScanDone']);
  vi.useRealTimers();
});

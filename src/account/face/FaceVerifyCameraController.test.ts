import { expect, it, vi } from 'vitest';
import type { Services } from '@/app/services';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { FaceVerifyCameraController } from './FaceVerifyCameraController';

/** What the camera sees is the stream itself: somebody's face that nods, as long as the phone leaves it running. */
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
  findFace: async ({ active }: MediaStream) => ({ isComplete: active, nose: Math.sin(Date.now()) }),
}));
vi.mock('@/ui_kit/dialogs/showConfirmDialog', () => ({ showConfirmDialog: vi.fn() }));

it('another try has the camera back that the phone took away during the first', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('createImageBitmap', async (picture: object) => picture);
  const questions: unknown[] = [];
  vi.mocked(showConfirmDialog).mockImplementation(async (options) => {
    questions.push(options?.title);
    return questions.length === 1 || new Promise(() => {});
  });
  const lifecycle = { whileSeen: (begin: () => unknown) => begin() };
  const services = { device: { lifecycle }, reportError: vi.fn() } as unknown as Services;
  const check = new FaceVerifyCameraController(services, new AbortController().signal, () => {});
  check.onVisible();
  await vi.advanceTimersByTimeAsync(1000);
  Object.assign(check.stream!, { active: false });
  await vi.advanceTimersByTimeAsync(15_000);
  expect(questions).toEqual(['faceNotDetected', 'faceScanDone']);
  vi.useRealTimers();
});

import { expect, it, vi } from 'vitest';
import type { Services } from '@/app/services';
import { camera } from '@/device/camera';
import { encodeStream } from '@/device/videos/encodeStream';
import { CameraController } from './CameraController';

vi.mock('@/device/camera', () => ({
  camera: {
    open: vi.fn(async () => ({})),
    hasBothLenses: async () => true,
    abilities: async () => ({ focuses: false, flashes: ['off'] }),
    takePhoto: vi.fn(async () => new Blob(['a picture'])),
    facesUser: () => false,
    lost: vi.fn(() => new Promise(() => {})),
    stop: vi.fn(),
  },
}));

/** Over a dead line it never begins. */
vi.mock('@/device/videos/encodeStream', () => ({ encodeStream: vi.fn(() => new Promise(() => {})) }));

function openCamera({ allowVideo = false } = {}) {
  let show = () => () => {};
  const whileSeen = (start: typeof show) => {
    show = start;
  };
  const services = { device: { lifecycle: { whileSeen } }, reportError: vi.fn() } as unknown as Services;
  const finish = vi.fn();
  const leaving = new AbortController();
  const page = new CameraController(services, leaving.signal, allowVideo, finish);
  page.onVisible();
  return { page, finish, show, services, leaving };
}

it('a camera that opens after the user has turned to something else doesn’t watch him', async () => {
  const { page, show } = openCamera();
  const hide = show();
  hide();
  await vi.waitFor(() => expect(camera.stop).toHaveBeenCalled());
  expect(page.stream).toBeUndefined();
  const hideAgain = show();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  // He is back before the last one is put away.
  const { stream } = page;
  hideAgain();
  show();
  await vi.waitFor(() => expect([undefined, stream]).not.toContain(page.stream));
});

it('whoever leaves before a recording could begin isn’t watched until it can, and may begin another', async () => {
  let fail = () => {};
  vi.mocked(encodeStream).mockImplementationOnce(
    () =>
      new Promise((_, reject) => {
        fail = () => reject(new TypeError('Its camera is closed'));
      }),
  );
  const { page, show } = openCamera({ allowVideo: true });
  const hide = show();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  page.shutter.press();
  await vi.waitFor(() => expect(page.shutter.recording).toBe(true));
  hide();
  await vi.waitFor(() => expect(page.stream).toBeUndefined());
  show();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  page.shutter.press();
  fail();
  await vi.waitFor(() => expect(page.shutter.recording).toBe(true));
  page.shutter.reset();
  await page.capture();
  expect(page.taken).toBeDefined();
});

it('what was taken outlives a while in the background, though another app has the camera by then', async () => {
  const { page, finish, show } = openCamera();
  const hide = show();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  await page.capture();
  vi.mocked(camera.open).mockRejectedValueOnce(new DOMException('', 'NotReadableError'));
  hide();
  await vi.waitFor(() => expect(page.stream).toBeUndefined());
  show();
  expect([page.taken?.size, finish.mock.calls]).toEqual([9, []]);
  page.retake();
  await vi.waitFor(() => expect(finish).toHaveBeenCalled());
});

it('a camera that the phone has taken away opens again, or its page closes', async () => {
  const { page, finish, show } = openCamera();
  const losses: (() => void)[] = [];
  vi.mocked(camera.lost).mockImplementation(() => new Promise((resolve) => losses.push(resolve)));
  show();
  await vi.waitFor(() => expect(losses).toHaveLength(1));
  const { stream } = page;
  losses[0]!();
  await vi.waitFor(() => expect(losses).toHaveLength(2));
  expect(page.stream).not.toBe(stream);
  vi.mocked(camera.open).mockRejectedValueOnce(new DOMException('', 'NotReadableError'));
  losses[1]!();
  await vi.waitFor(() => expect(finish).toHaveBeenCalled());
});

it('whoever leaves while a photo is being taken hears of no error', async () => {
  const { page, show, services, leaving } = openCamera();
  show();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  vi.mocked(camera.takePhoto).mockRejectedValueOnce(new DOMException('', 'InvalidStateError'));
  const taking = page.capture();
  leaving.abort();
  page.close();
  await taking;
  expect(services.reportError).not.toHaveBeenCalled();
});

it('a second tap on the other lens waits for the first: phones open one camera at a time', async () => {
  const { page, finish, show } = openCamera();
  show();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  let isOpening = false;
  vi.mocked(camera.open).mockImplementation(async () => {
    if (isOpening) throw new DOMException('', 'NotReadableError');
    isOpening = true;
    await new Promise((resolve) => setTimeout(resolve, 20));
    isOpening = false;
    return {} as MediaStream;
  });
  void page.switchLens();
  void page.switchLens();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  expect([page.lens, finish.mock.calls]).toEqual(['front', []]);
});

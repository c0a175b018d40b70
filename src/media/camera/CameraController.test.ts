/*
 * Runs the camera controller against a fake camera and a fake video encoder, and checks that the
 * camera is on only while the page needs it. `openCamera` builds a controller inside a test app
 * and returns it with functions that hide, show or leave the page, plus spies for closing and
 * error reports. The tests interleave those steps with promises that are still pending, so the
 * order of calls matters, and `vi.waitFor` bridges the asynchronous parts. The mocks are shared by
 * the tests and are reset before each one.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { camera } from '@/device/camera';
import { encodeStream } from '@/device/videos/encodeStream';
import { startTestApp } from '@/test/startTestApp';
import { CameraController } from './CameraController';

// `open` creates a new object on each call, so tests can tell a reopened stream from the old one
// by identity.
vi.mock('@/device/camera', () => ({
  camera: {
    open: vi.fn(async () => ({})),
    // Must be true for the lens test, because `switchLens` returns early on a device with one
    // lens.
    hasBothLenses: async () => true,
    abilities: vi.fn(async () => ({ canFocus: false, flashes: ['off'] })),
    takePhoto: vi.fn(async () => new Blob(['a picture'])),
    facesUser: () => false,
    untilLost: vi.fn(() => new Promise(() => {})),
    stop: vi.fn(),
  },
}));

/** By default, the encoder never finishes loading. */
vi.mock('@/device/videos/encodeStream', () => ({ encodeStream: vi.fn(() => new Promise(() => {})) }));

let app: Awaited<ReturnType<typeof startTestApp>>;
// The reset also drops unused `Once` values and the fixed clock of the recording test, which would
// otherwise leak into later tests.
beforeEach(async () => {
  // Some tests replace the mocks above.
  vi.resetAllMocks();
  app = await startTestApp();
});

/** Opens the camera page. `hide` and `show` leave the app and return to it. */
function openCamera({ allowVideo = false } = {}) {
  const { services, enterState } = app;
  const reportError = vi.fn();
  const finish = vi.fn();
  const { controller: page, end: leave } = openController(
    (signal) => new CameraController({ ...services, reportError }, signal, allowVideo, finish),
  );
  return {
    page,
    finish,
    reportError,
    leave,
    hide: () => enterState('hidden'),
    show: () => enterState('resumed'),
  };
}

type OpenCamera = ReturnType<typeof openCamera>;

// `hide` finds no stream to close yet. The stop comes from `openCamera`, which checks `isVisible`
// again once the stream arrives.
it('hiding the camera page while the camera is opening stops the camera', async () => {
  const { page, hide } = openCamera();
  hide();
  await vi.waitFor(() => expect(camera.stop).toHaveBeenCalled());
  expect(page.stream).toBeUndefined();
});

it.each([
  ['hiding the camera page', ({ hide }: OpenCamera) => hide()],
  ['leaving the camera page', ({ leave }: OpenCamera) => leave()],
])('%s stops the camera', async (_, leave) => {
  // `toHaveBeenCalledWith` compares by content, so the id is what ties the stop to this stream.
  const stream = { id: 'opened' } as MediaStream;
  vi.mocked(camera.open).mockResolvedValueOnce(stream);
  const opened = openCamera();
  await vi.waitFor(() => expect(opened.page.stream).toBe(stream));
  leave(opened);
  expect(camera.stop).toHaveBeenCalledWith(stream);
});

it('hiding the camera page and immediately showing it again reopens the camera', async () => {
  const { page, hide, show } = openCamera();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  const oldStream = page.stream;
  hide();
  show();
  // Hiding clears the stream at once, so undefined only means that reopening is still under way.
  // The old stream would mean that it was never closed.
  await vi.waitFor(() => expect([undefined, oldStream]).not.toContain(page.stream));
});

it('hiding the camera page and showing it again while the camera is opening leaves only one camera on', async () => {
  // The values are handed out in call order. By the time the first stream arrives the page is
  // visible again, so it is kept, and the second one finds `stream` already set and is stopped.
  vi.mocked(camera.open)
    .mockResolvedValueOnce({ id: 'first' } as MediaStream)
    .mockResolvedValueOnce({ id: 'second' } as MediaStream);
  const { page, hide, show } = openCamera();
  hide();
  show();
  await vi.waitFor(() => expect(camera.stop).toHaveBeenCalledWith({ id: 'second' }));
  expect(page.stream).toEqual({ id: 'first' });
});

it('an error from an interrupted video recording doesn’t stop the next recording', async () => {
  // Replaced when the encoder is first requested, so that the test can make that request fail
  // after a second recording has begun.
  let fail = () => {};
  vi.mocked(encodeStream).mockImplementationOnce(
    () =>
      new Promise((_, reject) => {
        fail = () => reject(new TypeError('The camera is closed'));
      }),
  );
  const { page, hide, show } = openCamera({ allowVideo: true });
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  page.shutter.press();
  await vi.waitFor(() => expect(page.shutter.isRecording).toBe(true));
  hide();
  await vi.waitFor(() => expect(page.stream).toBeUndefined());
  show();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  page.shutter.press();
  // The late failure belongs to the discarded recording. It must not release the shutter, which is
  // now pressed for another one.
  fail();
  await vi.waitFor(() => expect(page.shutter.isRecording).toBe(true));
  hide();
  show();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  // `takePhoto` does nothing while a capture exists, so a photo here also proves that hiding
  // discarded the second recording.
  await page.takePhoto();
  expect(page.captured).toBeDefined();
});

it('leaving the app while recording stops the camera and keeps the recorded video', async () => {
  const video = new Blob(['a video']);
  vi.mocked(encodeStream).mockResolvedValueOnce({ finish: async () => video, discard: () => {} });
  const { page, hide } = openCamera({ allowVideo: true });
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  page.shutter.press();
  await vi.waitFor(() => expect(encodeStream).toHaveResolved());
  // Read before `performance.now` is mocked. The clock then jumps 3000 ms ahead without the test
  // having to wait.
  const threeSecondsLater = performance.now() + 3000;
  vi.spyOn(performance, 'now').mockReturnValue(threeSecondsLater);
  hide();
  // Checked without waiting: the camera has to be off as soon as the app is hidden, even though
  // the video file is finished later.
  expect(camera.stop).toHaveBeenCalled();
  await vi.waitFor(() => expect(page.captured).toBe(video));
});

it('a newly taken photo isn’t lost if the camera fails to restart after an interruption', async () => {
  const { page, finish, hide, show } = openCamera();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  await page.takePhoto();
  hide();
  await vi.waitFor(() => expect(page.stream).toBeUndefined());
  // `mockClear` forgets the first opening, so the check below counts only new calls. The rejection
  // stays queued until `retake` opens the camera.
  vi.mocked(camera.open).mockClear().mockRejectedValueOnce(new DOMException('', 'NotReadableError'));
  show();
  // The page would close if the camera failed, so the camera stays off until the user retakes the photo.
  expect(camera.open).not.toHaveBeenCalled();
  expect(page.captured?.size).toBe('a picture'.length);
  page.retake();
  await vi.waitFor(() => expect(finish).toHaveBeenCalled());
});

it('the camera page reopens a camera that has stopped, and closes if reopening fails', async () => {
  // Holds one resolver per opened stream, so its length also tells how often the camera has opened
  // successfully.
  const stopCamera: (() => void)[] = [];
  vi.mocked(camera.untilLost).mockImplementation(() => new Promise((resolve) => stopCamera.push(resolve)));
  const { page, finish } = openCamera();
  await vi.waitFor(() => expect(stopCamera).toHaveLength(1));
  const { stream } = page;
  stopCamera[0]!();
  await vi.waitFor(() => expect(stopCamera).toHaveLength(2));
  expect(page.stream).not.toBe(stream);
  vi.mocked(camera.open).mockRejectedValueOnce(new DOMException('', 'NotReadableError'));
  stopCamera[1]!();
  await vi.waitFor(() => expect(finish).toHaveBeenCalled());
});

it('the camera doesn’t stay on if reading its abilities fails', async () => {
  const stream = {} as MediaStream;
  vi.mocked(camera.open).mockResolvedValueOnce(stream);
  vi.mocked(camera.abilities).mockRejectedValueOnce(new TypeError('getCapabilities is not a function'));
  const { finish } = openCamera();
  await vi.waitFor(() => expect(finish).toHaveBeenCalled());
  // Compares by identity, since any other empty object would equal this stream by content.
  expect(vi.mocked(camera.stop).mock.lastCall?.[0]).toBe(stream);
});

it('leaving the camera page while a photo is being taken reports no error', async () => {
  const { page, reportError, leave } = openCamera();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  vi.mocked(camera.takePhoto).mockRejectedValueOnce(new DOMException('', 'InvalidStateError'));
  // Not awaited yet, so that the page is left before the rejection is handled.
  const capturing = page.takePhoto();
  leave();
  await capturing;
  expect(reportError).not.toHaveBeenCalled();
});

it('a second tap on “switch camera” has no effect while the other camera is opening', async () => {
  const { page } = openCamera();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  // Forgets the initial opening, so that only calls caused by switching are counted.
  vi.mocked(camera.open).mockClear();
  void page.switchLens();
  void page.switchLens();
  await vi.waitFor(() => expect(page.stream).toBeDefined());
  // The first call clears `stream` before it waits, so the second returns early. If both took
  // effect, the lens would be back at “back”.
  expect(page.lens).toBe('front');
  // Phones can only open one camera at a time.
  expect(camera.open).toHaveBeenCalledOnce();
});

/*
 * Tests which picture becomes the cover of a post and what happens when the user leaves during a
 * cut. Each stored or mocked file holds a short text, so the text found under `coverUrl` tells
 * where the cover came from. `openEditor` builds an editor on a started test app, and
 * `chooseCover` takes it through cutting and confirming.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import type { GalleryAsset } from '@/device/gallery';
import { readVideoFrames, trimVideo } from '@/device/videos/videos';
import { startTestApp } from '@/test/startTestApp';
import { VideoEditController } from './VideoEditController';

vi.mock('@/device/videos/videos', () => ({ readVideoFrames: vi.fn(), trimVideo: vi.fn() }));
// Gives 'from the clip' for a cut file, whereas the gallery's own thumbnail reads 'thumbnail', so
// the two fallbacks can be told apart.
vi.mock('@/device/pictures/inspectVideo', () => ({
  inspectVideo: async (file: Blob) => ({ thumbnail: new Blob([`from ${await file.text()}`]) }),
}));

afterEach(() => void vi.useRealTimers());

async function openEditor(duration: number) {
  const { services } = await startTestApp();
  const { files } = services.device;
  const reportError = vi.fn();
  const finish = vi.fn();
  const video = await files.add(new Blob(['the whole video']));
  const thumbnail = await files.add(new Blob(['thumbnail']));
  const asset = { ...video, thumbnail: thumbnail.path, kind: 'video', duration } as GalleryAsset;
  const { controller: editor, end: leave } = openController(
    (signal) => new VideoEditController({ ...services, reportError }, signal, asset, finish),
  );
  return { editor, leave, files, finish, reportError };
}

/** Opens a video, cuts it if it is too long for a post, and confirms the cover immediately. */
async function chooseCover(duration: number): Promise<string> {
  vi.mocked(trimVideo).mockResolvedValue(new Blob(['the clip']));
  const { editor, files, finish } = await openEditor(duration);
  // `cutClip` starts to load the cover frames but doesn't wait for them, so `finish` is called
  // while they are still pending.
  if (editor.step === 'trim') await editor.cutClip();
  await editor.finish();
  const { coverUrl } = finish.mock.lastCall![0].video;
  return (await files.find(coverUrl))!.text();
}

it.each([
  ['the clip', 45],
  ['the whole video', 8],
])('the cover is taken from %s, even if the user confirms immediately', async (source, duration) => {
  // The frame comes after 50 ms. If `finish` didn't wait, the 8-second case would store
  // 'thumbnail' instead.
  vi.mocked(readVideoFrames).mockImplementation(async ({ file }, onFrame) => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    onFrame(new Blob([`from ${await file.text()}`]));
  });
  expect(await chooseCover(duration)).toBe(`from ${source}`);
});

it.each([
  ['fails to decode', () => Promise.reject(new Error('Not a video'))],
  ['never decodes', () => new Promise<never>(() => {})],
])('the cover doesn’t show a part that was cut off if the phone %s the clip', async (_, decode) => {
  // If no frame ever comes, `storeCover` waits for its 5-second timeout. This mode jumps to the
  // next timer, so the test doesn't spend that time.
  vi.useFakeTimers().setTimerTickMode('nextTimerAsync');
  vi.mocked(readVideoFrames).mockImplementation(decode);
  expect(await chooseCover(45)).toBe('from the clip');
});

it('leaving the page while a clip is being cut cancels the work and reports no error', async () => {
  vi.mocked(readVideoFrames).mockResolvedValue(undefined);
  vi.mocked(trimVideo).mockImplementation(
    (_file, _start, _end, signal) =>
      new Promise((_, reject) => signal!.addEventListener('abort', () => reject(signal!.reason))),
  );
  const { editor, leave, reportError } = await openEditor(45);
  // Not awaited yet, because the mocked cut only settles when the signal is aborted.
  const cutting = editor.cutClip();
  leave();
  // Resolves because `cutClip` catches the rejection, and stays silent because the signal is
  // already aborted.
  await cutting;
  expect(reportError).not.toHaveBeenCalled();
});

import { afterEach, expect, it, vi } from 'vitest';
import type { GalleryAsset } from '@/device/gallery';
import { readVideoFrames, trimVideo } from '@/device/videos/videos';
import { startTestApp } from '@/test/startTestApp';
import { VideoEditController } from './VideoEditController';

vi.mock('@/device/videos/videos', () => ({ readVideoFrames: vi.fn(), trimVideo: vi.fn() }));
vi.mock('@/device/pictures/inspectVideo', () => ({
  inspectVideo: async (file: Blob) => ({ thumbnail: new Blob([`from ${await file.text()}`]) }),
}));

afterEach(() => void vi.useRealTimers());

/** Opens a video, shortens it if it is too long for a post, and confirms the cover immediately. */
async function chooseCover(duration: number): Promise<string> {
  const { services } = await startTestApp();
  const { files } = services.device;
  vi.mocked(trimVideo).mockResolvedValue(new Blob(['the clip']));
  const video = await files.add(new Blob(['the whole video']));
  const thumbnail = await files.add(new Blob(['thumbnail']));
  const asset = { ...video, thumbnail: thumbnail.path, kind: 'video', duration } as GalleryAsset;
  const finish = vi.fn();
  const editor = new VideoEditController(services, new AbortController().signal, asset, finish);
  editor.ready();
  if (editor.step === 'trim') await editor.cutClip();
  await editor.finish();
  const { coverUrl } = finish.mock.lastCall![0].video;
  return (await files.find(coverUrl))!.text();
}

it.each([
  ['the clip', 45],
  ['the whole video', 8],
])('the cover is taken from %s, even if the user confirms immediately', async (source, duration) => {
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
  vi.useFakeTimers().setTimerTickMode('nextTimerAsync');
  vi.mocked(readVideoFrames).mockImplementation(decode);
  expect(await chooseCover(45)).toBe('from the clip');
});

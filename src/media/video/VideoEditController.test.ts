import { expect, it, vi } from 'vitest';
import type { GalleryAsset } from '@/device/gallery';
import { readVideoFrames, trimVideo } from '@/device/videos/videos';
import { startTestApp } from '@/start/startTestApp';
import { VideoEditController } from './VideoEditController';

vi.mock('@/device/videos/videos', () => ({ readVideoFrames: vi.fn(), trimVideo: vi.fn() }));

it.each([
  ['the clip', 45],
  ['the whole video', 8],
])('the cover is taken from %s, even if the user confirms immediately', async (source, duration) => {
  const { services } = await startTestApp();
  const { files } = services.device;
  vi.mocked(trimVideo).mockResolvedValue(new Blob(['the clip']));
  vi.mocked(readVideoFrames).mockImplementation(async ({ file }, onFrame) => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    onFrame(new Blob([`from ${await file.text()}`]));
  });
  const video = await files.add(new Blob(['the whole video']));
  const thumbnail = await files.add(new Blob(['thumbnail']));
  const asset = { ...video, thumbnail: thumbnail.path, kind: 'video', duration } as GalleryAsset;
  const finish = vi.fn();
  const editor = new VideoEditController(services, new AbortController().signal, asset, finish);

  editor.ready();
  if (editor.step === 'trim') await editor.cutClip();
  await editor.finish();

  const { coverUrl } = finish.mock.lastCall![0].video;
  expect(await (await files.find(coverUrl))!.text()).toBe(`from ${source}`);
});

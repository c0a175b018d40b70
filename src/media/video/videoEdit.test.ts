import { expect, it, vi } from 'vitest';
import type { GalleryAsset } from '@/device/gallery';
import { readVideoFrames, trimVideo } from '@/device/videos/videos';
import { startTestApp } from '@/start/startTestApp';
import { Clip } from './Clip';
import { frameAt, frameTimes } from './frameStrip';
import { VideoEditController } from './VideoEditController';

vi.mock('@/device/videos/videos', () => ({ readVideoFrames: vi.fn(), trimVideo: vi.fn() }));

const partOf = ({ start, end }: Clip) => [start, end];

it('a clip is between 1 and 30 seconds long: if one end moves too far away, the other one follows', () => {
  const clip = new Clip(45);
  expect(partOf(clip)).toEqual([0, 30]);
  clip.setEnd(40);
  expect(partOf(clip)).toEqual([10, 40]);
  clip.setStart(4);
  expect(partOf(clip)).toEqual([4, 34]);
  clip.setStart(60);
  expect(partOf(clip)).toEqual([33, 34]);
  clip.setEnd(-5);
  expect(partOf(clip)).toEqual([33, 34]);
  clip.setEnd(99);
  expect(partOf(clip)).toEqual([33, 45]);
});

it('the cover strip has one frame per second of the video, at least 1 and at most 15', () => {
  expect([0.4, 7, 20, 60].map((duration) => frameTimes(duration).length)).toEqual([1, 7, 15, 15]);
  expect(frameTimes(60).slice(0, 3)).toEqual([0, 4, 8]);
});

it('frameAt finds the frame at a position, although the selected frame is wider than the others', () => {
  // Five frames are 65 units wide each, and the selected one is 10 units wider.
  expect([0, 64, 66, 74, 76].map((x) => frameAt(x, 5, 0))).toEqual([0, 0, 0, 0, 1]);
  expect([64, 66, 334, 336].map((x) => frameAt(x, 5, 4))).toEqual([0, 1, 4, undefined]);
});

it.each([
  ['the clip', 45],
  ['the whole video', 8],
])(
  'the cover is a frame of %s, even if the user confirms before a frame is decoded',
  async (source, duration) => {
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
  },
);

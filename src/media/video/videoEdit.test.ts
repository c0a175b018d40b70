/*
 * Tests the rules for selecting a clip, the arithmetic of the cover strip, and the path from these
 * to a stored cover. The `Clip` and strip tests use plain numbers. The last test runs the
 * controller on a started test app, with the reading and cutting of videos mocked.
 */
import { describe, expect, it, vi } from 'vitest';
import type { GalleryAsset } from '@/device/gallery';
import { readVideoFrames, trimVideo } from '@/device/videos/videos';
import { startTestApp } from '@/start/startTestApp';
import { Clip } from './Clip';
import { frameAt, frameTimes } from './frameStrip';
import { VideoEditController } from './VideoEditController';

vi.mock('@/device/videos/videos', () => ({ readVideoFrames: vi.fn(), trimVideo: vi.fn() }));

describe('a clip of a long video', () => {
  it('initially contains the first 30 seconds', () => {
    // Without a previous selection, a clip starts at 0 and ends at the limit of 30 seconds,
    // although the video has 45.
    expect(new Clip(45)).toMatchObject({ start: 0, end: 30 });
  });

  it('moves its start as well when a later end would make it longer than 30 seconds', () => {
    const clip = new Clip(45);
    // The end that the user moves wins: 40 is kept, and the start follows to 40 - 30 = 10.
    clip.setEnd(40);
    expect(clip).toMatchObject({ start: 10, end: 40 });
  });

  it('moves its end as well when an earlier start would make it longer than 30 seconds', () => {
    const clip = new Clip(45, { start: 10, end: 40 });
    clip.setStart(4);
    expect(clip).toMatchObject({ start: 4, end: 34 });
  });

  it('is at least one second long', () => {
    const clip = new Clip(45, { start: 4, end: 34 });
    // A start beyond the end doesn't push the end along. It stops one second before it, at 34 - 1
    // = 33.
    clip.setStart(60);
    expect(clip).toMatchObject({ start: 33, end: 34 });
    // In the same way, the end stops one second after the start, so -5 becomes 33 + 1 = 34.
    clip.setEnd(-5);
    expect(clip).toMatchObject({ start: 33, end: 34 });
  });

  it('never extends beyond the end of the video', () => {
    const clip = new Clip(45, { start: 33, end: 34 });
    // 99 is reduced to the video's 45 seconds. The clip is then 12 seconds long, which is below
    // the limit, so the start stays.
    clip.setEnd(99);
    expect(clip).toMatchObject({ start: 33, end: 45 });
  });
});

it.each([
  { seconds: 0.4, frames: 1 },
  { seconds: 7, frames: 7 },
  { seconds: 20, frames: 15 },
  { seconds: 60, frames: 15 },
])('the cover strip of a video of $seconds seconds has $frames frame(s)', ({ seconds, frames }) => {
  expect(frameTimes(seconds)).toHaveLength(frames);
});

it('the frames of the cover strip are evenly distributed over the video', () => {
  // 15 frames over 60 seconds are 4 seconds apart. The last one is at 56, not at the very end of
  // the video.
  expect(frameTimes(60).slice(0, 3)).toEqual([0, 4, 8]);
});

// Five frames are 65 units wide each, and the selected one is 10 units wider.
it.each([
  [0, 0, 0],
  [74, 0, 0],
  [76, 1, 0],
  [64, 0, 4],
  [66, 1, 4],
  [334, 4, 4],
  [336, undefined, 4],
])('frameAt(%i) returns frame %s while frame %i is selected', (x, frame, selected) => {
  // The columns are the position, the expected frame and the selected frame. With frame 4
  // selected, frame 0 ends at 65, so 64 and 66 fall on different sides of its edge.
  expect(frameAt(x, 5, selected)).toBe(frame);
});

it.each([
  ['the clip', 45],
  ['the whole video', 8],
])('the cover is taken from %s, even if the user confirms immediately', async (source, duration) => {
  const { services } = await startTestApp();
  const { files } = services.device;
  vi.mocked(trimVideo).mockResolvedValue(new Blob(['the clip']));
  // The text of the frame names the file it was read from, and the delay makes `finish` start
  // before the cover exists.
  vi.mocked(readVideoFrames).mockImplementation(async ({ file }, onFrame) => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    onFrame(new Blob([`from ${await file.text()}`]));
  });
  const video = await files.add(new Blob(['the whole video']));
  const thumbnail = await files.add(new Blob(['thumbnail']));
  const asset = { ...video, thumbnail: thumbnail.path, kind: 'video', duration } as GalleryAsset;
  const finish = vi.fn();
  const editor = new VideoEditController(services, new AbortController().signal, asset, finish);

  // The controller is created without a page here, so the test calls `ready` itself. For the
  // 8-second video, this is what starts loading the cover frames.
  editor.ready();
  // Only the 45-second video starts with the trim step. Cutting it makes the clip the source of
  // the cover frames.
  if (editor.step === 'trim') await editor.cutClip();
  await editor.finish();

  const { coverUrl } = finish.mock.lastCall![0].video;
  expect(await (await files.find(coverUrl))!.text()).toBe(`from ${source}`);
});

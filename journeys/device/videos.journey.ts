/*
 * Checks trimming, compressing, frame reading and playback with a real video file. Node prepares
 * the file, `openVideo` serves it to the page, and the functions in `window.device` work on the
 * fetched blob. The results are inspected in the page, by a `video` element for instance, or sent
 * back as bytes and parsed in Node.
 */
import { readFile } from 'node:fs/promises';
import {
  ALL_FORMATS,
  BufferSource,
  BufferTarget,
  Conversion,
  Input,
  Mp4OutputFormat,
  Output,
} from 'mediabunny';
import { expect, it } from 'vitest';
import { buildDevicePage } from './openDevicePage';

const { openDevice } = buildDevicePage();

/** A video of 9 seconds with 720 x 1280 pixels and sound. */
const BROOK = 'backend/seed/videos/brook.mp4';

/** Rotates the video by metadata only, as phones do if they are held sideways while recording. */
async function rotate(file: Uint8Array): Promise<Buffer> {
  const input = new Input({ source: new BufferSource(file), formats: ALL_FORMATS });
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() });
  await (await Conversion.init({ input, output, video: { rotate: 90 } })).execute();
  // The target has no buffer until `execute` has finished, hence the order and the assertion.
  return Buffer.from(output.target.buffer!);
}

/** Opens a page that can fetch this file from the path "/video". */
async function openVideo(file: Buffer) {
  const { page } = await openDevice();
  await page.route('**/video', (route) => route.fulfill({ body: file }));
  return page;
}

it('a rotated video keeps its sound and orientation when it is trimmed or compressed', async () => {
  // The rotation turns the upright 720 x 1280 into a wide picture. A result that loses the
  // metadata without rotating the pixels would be upright again.
  const page = await openVideo(await rotate(await readFile(BROOK)));
  const results = await page.evaluate(async () => {
    const { trimVideo, compressVideoToSize, readVideoFrames } = window.device.videos;
    const file = await (await fetch('/video')).blob();
    const inspect = async (result: Blob) => {
      const video = document.createElement('video');
      video.src = (await window.device.createMediaUrl(result)).url;
      // Browsers let a muted video start without a user gesture. Its sound is still decoded, which
      // the byte count below relies on.
      video.muted = true;
      await video.play();
      // Gives the browser time to decode some sound, because the count starts at 0.
      await new Promise((resolve) => setTimeout(resolve, 300));
      const { videoWidth, videoHeight, duration } = video;
      // Not a standard property, so the DOM types lack it and a cast is needed.
      const sound = (video as unknown as { webkitAudioDecodedByteCount: number }).webkitAudioDecodedByteCount;
      return { isWide: videoWidth > videoHeight, seconds: Math.round(duration), hasSound: sound > 0 };
    };
    const progress: number[] = [];
    const frames: Blob[] = [];
    const compressed = await compressVideoToSize(file, 0.5, { onProgress: (share) => progress.push(share) });
    await readVideoFrames({ file, times: [0, 4, 8], width: 300 }, (frame) => frames.push(frame));
    // Measures the last of the three frames. A width of 300 gives a height of 300 x 720 / 1280 =
    // 168.75, rounded to 169.
    const { width, height } = await createImageBitmap(frames[2]!);
    return {
      trimmed: await inspect(await trimVideo(file, 2.5, 6.5)),
      compressed: await inspect(compressed),
      isSmaller: compressed.size < file.size,
      reportsProgress: progress.length > 10 && Math.max(...progress) > 0.9,
      frameCount: frames.length,
      frameSize: { width, height },
    };
  });
  const expected = { isWide: true, hasSound: true };
  // Trimming from 2.5 to 6.5 leaves 4 seconds, while compressing keeps all 9.
  expect(results).toEqual({
    trimmed: { ...expected, seconds: 4 },
    compressed: { ...expected, seconds: 9 },
    isSmaller: true,
    reportsProgress: true,
    frameCount: 3,
    frameSize: { width: 300, height: 169 },
  });
});

// The limits lead to two different cases: the trimmed part fits into 100 megabytes as it is, but
// has to shrink for 0.3.
it.each([
  ['is already small enough', 100],
  ['is compressed', 0.3],
])('a trimmed video that %s no longer contains the removed parts', async (_, megabytes) => {
  const page = await openVideo(await readFile(BROOK));
  const result = await page.evaluate(async (maxMegabytes) => {
    const { trimVideo, compressVideoToSize } = window.device.videos;
    const part = await trimVideo(await (await fetch('/video')).blob(), 2.5, 6.5);
    // A blob can't leave `page.evaluate`, so its bytes travel as an array of numbers.
    return [...new Uint8Array(await (await compressVideoToSize(part, maxMegabytes)).arrayBuffer())];
  }, megabytes);
  const input = new Input({ source: new BufferSource(new Uint8Array(result)), formats: ALL_FORMATS });
  // Content from before the cut would show up with negative timestamps, down to -2.5 if the whole
  // beginning were still there. Up to 0.2 seconds are tolerated.
  expect(await input.getFirstTimestamp()).toBeGreaterThan(-0.2);
  expect(await input.computeDuration()).toBeCloseTo(4, 0);
});

it('trimming a file that isn’t a video rejects with an error', async () => {
  const page = await openVideo(Buffer.from('no video'));
  const trimming = page.evaluate(async () => {
    await window.device.videos.trimVideo(await (await fetch('/video')).blob(), 0, 1);
  });
  await expect(trimming).rejects.toThrow('unrecognizable');
});

it('a sound that a phone call interrupts counts as ended and doesn’t resume by itself', async () => {
  const page = await openVideo(await readFile(BROOK));
  const playedSeconds = await page.evaluate(async () => {
    const started = new Promise<HTMLAudioElement>((resolve) => {
      // Replaces the constructor before `playSound` runs, to get hold of the player that it
      // creates. `extends Audio` is evaluated before the assignment, so it still means the
      // browser's class.
      window.Audio = class extends Audio {
        constructor(url?: string) {
          super(url);
          this.addEventListener('playing', () => resolve(this));
        }
      };
    });
    const sound = await (await fetch('/video')).blob();
    const ended = window.device.playSound(sound, new AbortController().signal);
    const player = await started;
    // The signal is never aborted, so the pause alone has to settle `ended`.
    player.pause();
    await ended;
    // When a phone call ends, the phone resumes the sound that it has paused.
    void player.play().catch(() => {});
    await new Promise((resolve) => setTimeout(resolve, 500));
    return player.currentTime;
  });
  // If the player had resumed, the half second of waiting would have moved its position beyond 0.
  expect(playedSeconds).toBe(0);
});

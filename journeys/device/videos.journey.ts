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
import { startHost } from '../../host/hostForTests';
import { builtPage } from '../support/builtPage';
import { phone } from '../support/phone';

const files = builtPage(import.meta.dirname, 'device.html');

/** 9 seconds, 720 x 1280, with sound. */
const BROOK = 'backend/seed/videos/brook.mp4';

/** The video as of a phone that was held sideways: only a note in the file says so. */
async function turned(file: Uint8Array): Promise<Buffer> {
  const input = new Input({ source: new BufferSource(file), formats: ALL_FORMATS });
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() });
  await (await Conversion.init({ input, output, video: { rotate: 90 } })).execute();
  return Buffer.from(output.target.buffer!);
}

async function openVideo(file: Buffer) {
  const { page } = await phone({ address: `http://${await startHost({}, files)}/device.html` });
  await page.route('**/video', (route) => route.fulfill({ body: file }));
  await page.waitForFunction(() => 'device' in window);
  return page;
}

it('cuts a video where it was told, and makes it smaller with its sound and the right way up', async () => {
  const page = await openVideo(await turned(await readFile(BROOK)));
  const made = await page.evaluate(async () => {
    const { trimVideo, compressVideoToSize, readVideoFrames } = window.device.videos;
    const file = await (await fetch('/video')).blob();
    const look = async (made: Blob) => {
      const video = document.createElement('video');
      video.src = (await window.device.mediaAddress(made)).address;
      video.muted = true;
      await video.play();
      await new Promise((resolve) => setTimeout(resolve, 300));
      const { videoWidth, videoHeight, duration } = video;
      const sound = (video as unknown as { webkitAudioDecodedByteCount: number }).webkitAudioDecodedByteCount;
      return { isWide: videoWidth > videoHeight, seconds: Math.round(duration), hasSound: sound > 0 };
    };
    const shares: number[] = [];
    const frames: Blob[] = [];
    const small = await compressVideoToSize(file, 0.5, { onProgress: (share) => shares.push(share) });
    await readVideoFrames({ file, times: [0, 4, 8], width: 300 }, (frame) => frames.push(frame));
    const { width, height } = await createImageBitmap(frames[2]!);
    return {
      part: await look(await trimVideo(file, 2.5, 6.5)),
      small: await look(small),
      isSmaller: small.size < file.size,
      isTold: shares.length > 10 && Math.max(...shares) > 0.9,
      frames: [frames.length, width, height],
    };
  });
  const upright = { isWide: true, hasSound: true };
  expect(made).toEqual({
    part: { ...upright, seconds: 4 },
    small: { ...upright, seconds: 9 },
    isSmaller: true,
    isTold: true,
    frames: [3, 300, 169],
  });
});

it.each([
  ['is small enough', 100],
  ['is made smaller', 0.3],
])('what was cut away isn’t sent with a video that %s', async (_, megabytes) => {
  const page = await openVideo(await readFile(BROOK));
  const sent = await page.evaluate(async (most) => {
    const { trimVideo, compressVideoToSize } = window.device.videos;
    const part = await trimVideo(await (await fetch('/video')).blob(), 2.5, 6.5);
    return [...new Uint8Array(await (await compressVideoToSize(part, most)).arrayBuffer())];
  }, megabytes);
  const input = new Input({ source: new BufferSource(new Uint8Array(sent)), formats: ALL_FORMATS });
  expect(await input.getFirstTimestamp()).toBeGreaterThan(-0.2);
  expect(await input.computeDuration()).toBeCloseTo(4, 0);
});

it('says so when it can’t read a file', async () => {
  const page = await openVideo(Buffer.from('no video'));
  const cut = page.evaluate(async () => {
    await window.device.videos.trimVideo(await (await fetch('/video')).blob(), 0, 1);
  });
  await expect(cut).rejects.toThrow('unrecognizable');
});

it('a sound that the phone has stopped is over, and doesn’t go on unseen after a call', async () => {
  const page = await openVideo(await readFile(BROOK));
  const heard = await page.evaluate(async () => {
    let player: HTMLAudioElement | undefined;
    window.Audio = class extends Audio {
      constructor(address?: string) {
        super(address);
        player = this;
      }
    };
    const { ended } = await window.device.playSound(await (await fetch('/video')).blob());
    player!.pause();
    await ended;
    void player!.play().catch(() => {});
    await new Promise((resolve) => setTimeout(resolve, 500));
    return player!.currentTime;
  });
  expect(heard).toBe(0);
});

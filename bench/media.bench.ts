/*
 * Lets a browser page compress photos and process a video, and turns the times that the page
 * reports into measurements. Node enlarges the photos beforehand and hands them to the page
 * through an intercepted route, while the page records the video itself. The photo rounds and the
 * video run one after the other, so that they don't compete for the CPU.
 */
import { readdirSync } from 'node:fs';
import sharp from 'sharp';
import { openBrowser } from '../journeys/support/browser';
import type { Measurement } from '../scripts/bench';
import { median } from './median';
import { servePage } from './pages/servePage';

/**
 * The label of the first result spells out this number, so change both together.
 */
const PHOTOS = 9;
const ROUNDS = 3;
/**
 * Also the divisor for the compression time: 9000 ms for the whole video give 300 ms per second of
 * video.
 */
const VIDEO_SECONDS = 30;
const folder = 'backend/seed/photos';

export const name = 'Preparing photos and videos for an upload';

export async function measure(): Promise<Measurement[]> {
  const address = await servePage('media.html');
  const page = await (await openBrowser()).newPage();
  const photos = await Promise.all(readdirSync(folder).slice(0, PHOTOS).map(enlarge));
  // The number after the last hyphen is the index in `photos`: `/photo-3` gets `photos[3]`.
  await page.route('**/photo-*', (route) =>
    route.fulfill({
      contentType: 'image/jpeg',
      body: photos[Number(route.request().url().split('-').at(-1))],
    }),
  );
  await page.goto(address);
  // The page's script assigns `mediaBench` as its last step, so calls before that would fail.
  await page.waitForFunction(() => 'mediaBench' in window);
  const addresses = photos.map((_, index) => `/photo-${index}`);
  const rounds = [];
  for (let round = 0; round < ROUNDS; round++) {
    rounds.push(await page.evaluate((photos) => window.mediaBench.compressPhotos(photos), addresses));
  }
  const video = await page.evaluate((seconds) => window.mediaBench.processVideo(seconds), VIDEO_SECONDS);
  const ready = median(rounds.map(({ time }) => time));
  // The worst round counts here, unlike the median above. A round without long tasks reports 0.
  const longestTask = Math.max(...rounds.map((round) => round.longestTask));
  return [
    { what: 'compressing nine photos of 12 megapixels', value: ready, unit: 'ms', limit: 3000 },
    { what: 'longest task on the main thread meanwhile', value: longestTask, unit: 'ms', limit: 50 },
    {
      what: `trimming a video of ${video.megabytes.toFixed()} MB`,
      value: video.trim,
      unit: 'ms',
      limit: 500,
    },
    { what: 'reading 15 preview frames', value: video.frames, unit: 'ms' },
    {
      what: 'compressing a second of 1920 x 1080',
      value: video.compress / VIDEO_SECONDS,
      unit: 'ms',
      limit: 333,
    },
  ];
}

/** Scales a photo to the size that current phones produce. */
const enlarge = (photo: string) =>
  sharp(`${folder}/${photo}`).resize(4000, 3000, { fit: 'cover' }).jpeg({ quality: 95 }).toBuffer();

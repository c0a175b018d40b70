/*
 * Checks what the app does when a video fails to load or can't be played as it is. Each test opens
 * a post with a video, aborts or replaces the answer to the request for its .mp4 file, and reads
 * the outcome from the video element, the logged errors or the activity of the converter. The
 * routes are set before the link is opened, because opening it starts the download.
 */
import type { Page, Worker } from 'playwright-core';
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { longTimeout } from './support/longTimeout';
import { openLink } from './support/openLink';
import { findPostWithVideo } from './support/posts';
import { signedInPhone } from './support/signIn';

/** Converting a video takes long, because the converter is large and slow. */
const conversionTimeout = { timeout: 40_000 };

/** Simulates the return of the network, after which the app retries failed requests. */
const reportOnline = (page: Page) => page.evaluate(() => dispatchEvent(new Event('online')));

const readVideo = <Property extends 'currentTime' | 'videoWidth'>(page: Page, property: Property) =>
  page.locator('video').evaluate((video, name) => (video as HTMLVideoElement)[name], property);

it('a failed video download is retried instead of being treated as an unsupported format', async () => {
  const { postId } = await findPostWithVideo();
  const { page, allowErrors } = await signedInPhone({ permissions: ['camera'] });
  allowErrors(/ERR_FAILED/);
  let requests = 0;
  // Only the first request is aborted. A retry gets the real file, so that playback can start.
  await page.route(/fetch.*\.mp4/, (route) => (requests++ === 0 ? route.abort() : route.continue()));
  let converterRequests = 0;
  page.context().on('request', (request) => {
    if (request.url().includes('ffmpeg')) converterRequests++;
  });
  await openLink(page, `quonapp://post/video?id=${postId}`);
  await expect.poll(() => readVideo(page, 'currentTime'), longTimeout).toBeGreaterThan(0);
  expect(converterRequests).toBe(0);
});

it('a video in an unsupported format is converted, so that it can be played and saved', async () => {
  const { postId } = await findPostWithVideo();
  const { page, errors, allowErrors } = await signedInPhone();
  allowErrors(/Failed to fetch/);
  await page.route(/fetch.*\.mp4/, (route) => route.fulfill({ path: 'journeys/support/oldFormat.mp4' }));
  // The connection breaks while the converter is being downloaded.
  await page.context().route(/ffmpeg-core.*wasm/, (route) => route.abort(), { times: 1 });
  await openLink(page, `quonapp://post/video?id=${postId}`);
  const hasFailed = () => errors.some((error) => error.includes('Failed to fetch'));
  await expect.poll(hasFailed, longTimeout).toBe(true);
  // The failure must have been logged before the network returns, or there would be no failed
  // request to retry yet.
  await reportOnline(page);
  await expect.poll(() => readVideo(page, 'videoWidth'), conversionTimeout).toBe(368);

  await openLink(page, `quonapp://post?id=${postId}`);
  await page.getByTestId('post_image').getByRole('button', { name: zh.video }).tap();
  // The wait starts before the tap, because a download that begins in between would be missed.
  const download = page.waitForEvent('download');
  await page.getByTestId('video_show').getByRole('button', { name: zh.save }).tap();
  await download;
  await page.getByText(zh.saved).waitFor();
});

it('the app tries to convert a damaged video only once', async () => {
  const { postId } = await findPostWithVideo();
  const { page, errors, allowErrors } = await signedInPhone();
  allowErrors(/in no known format/);
  // The bytes begin with a complete MP4 file header, whose length is 0x18 = 24 bytes, but only
  // plain text follows, so there is no video to convert.
  const headerWithoutPictures = Buffer.from('\0\0\0\x18ftypmp42\0\0\0\0mp42isom and no pictures');
  await page.route(/fetch.*\.mp4/, (route) =>
    route.fulfill({ body: headerWithoutPictures, contentType: 'video/mp4' }),
  );
  await openLink(page, `quonapp://post/video?id=${postId}`);
  const isRejected = () => errors.some((error) => error.includes('in no known format'));
  await expect.poll(isRejected, conversionTimeout).toBe(true);
  const isConverter = (worker: Worker) => worker.url().includes('conversionWorker');
  // The wait starts before the app hears that it is online. If no second worker starts within 3
  // seconds, the timeout error becomes undefined, which is the expected result.
  const secondConverter = page
    .waitForEvent('worker', { predicate: isConverter, timeout: 3000 })
    .catch(() => undefined);
  await reportOnline(page);
  expect(await secondConverter).toBeUndefined();
});

import type { Page, Worker } from 'playwright-core';
import { expect, it } from 'vitest';
import { demoAccounts } from '../backend/seed/demoAccounts';
import { newUser } from './support/backEnd';
import { drag } from './support/drag';
import { longTimeout } from './support/longTimeout';
import { openLink } from './support/openLink';
import { fetchOwnPosts, findPostWithVideo, scrollToPost } from './support/posts';
import { repeatVideo } from './support/repeatVideo';
import { parseRpcRequest } from './support/rpc';
import { signedInPhone } from './support/signIn';

const photo = (name: string) => `backend/seed/photos/${name}.jpg`;

/** Makes the texts of posts unique. A longer number could contain a blocked word. */
const clock = () => new Date().toTimeString().slice(0, 8);

/** Opens the form for a new post from the Posts tab. */
async function openPublish(page: Page) {
  await page.getByTestId('tab_post').tap();
  await page.getByRole('button', { name: '发布' }).tap();
  const publish = page.getByTestId('publish');
  await publish.waitFor();
  return { publish, post: publish.getByRole('button', { name: '发布' }) };
}

/** Adds files to the phone's photo library, and selects them for the post. */
async function choose(page: Page, ...files: string[] | [{ name: string; mimeType: string; buffer: Buffer }]) {
  const chooser = page.waitForEvent('filechooser');
  await page.getByTestId('publish').getByRole('button', { name: '相册' }).tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await (await chooser).setFiles(files);
  const album = page.getByTestId('album');
  // The button shows the number of added photos. One is enough to continue, the others are selected when they
  // arrive.
  await album.getByRole('button', { name: '完成 (' }).tap();
}

it('photos are published in the order into which the user has dragged them, and another user can like the post', async () => {
  const ann = await signedInPhone({}, demoAccounts[0]);
  const { publish, post } = await openPublish(ann.page);
  await choose(ann.page, photo('autumn-hills'), photo('blue-brush'), photo('bridge-cables'));
  const photos = publish.getByTestId('publish_photos').getByRole('button', { name: '图片' });
  await expect.poll(() => photos.count()).toBe(3);
  await ann.page.getByTestId('album').waitFor({ state: 'detached' });
  const [from, to] = [await photos.nth(2).boundingBox(), await photos.nth(0).boundingBox()];
  const place = [from!.x + 50, from!.y + 50] as const;
  // A long press without a movement neither moves nor opens the photo.
  await drag(ann.page, place, place, { holdMs: 700 });
  const holdUntil = () => publish.locator('[data-dragged]').waitFor();
  await drag(ann.page, place, [to!.x + 50, to!.y + 50], { holdUntil, restMs: 300 });
  await publish.getByTestId('publish_text').tap();
  const text = `桥先放前面 ${clock()}`;
  await ann.page.keyboard.type(text);
  await ann.screenshot('publish');
  await post.tap();
  await publish.waitFor({ state: 'detached' });
  await ann.page.getByText('发布成功').waitFor();

  const sent = await fetchOwnPosts(demoAccounts[0]!);
  const written = sent.withText(text);
  // Only the photo of the bridge is square. It was dragged to the first place.
  expect(written.images.map(({ width, height }) => width === height)).toEqual([true, false, false]);

  await sent.approve(written.postId);
  const ben = await signedInPhone();
  await ben.page.getByTestId('tab_post').tap();
  const card = await scrollToPost(ben.page.getByTestId('public'), `fall_post_${written.postId}`);
  await card.locator('img').first().waitFor();
  await card.getByRole('button', { name: '点赞' }).tap();
  const likes = async () => (await fetchOwnPosts(demoAccounts[0]!)).withText(text).likeCount;
  await expect.poll(likes, { timeout: 15_000 }).toBe(1);
});

it('a video that is too long is cut to 30 seconds, gets a cover, and can be played after it was published', async () => {
  const { page, screenshot } = await signedInPhone({}, demoAccounts[1]);
  const { publish, post } = await openPublish(page);
  // The video has 63.6 seconds. The photo library rounds this up to 64.
  const buffer = await repeatVideo('backend/seed/videos/brook.mp4', 7);
  await choose(page, { name: 'brook.mp4', mimeType: 'video/mp4', buffer });
  const trim = page.getByTestId('video_trim');
  await trim.getByRole('button', { name: '返回' }).tap();
  await trim.waitFor({ state: 'detached' });
  await publish.getByRole('button', { name: '相册' }).tap();
  await page.getByTestId('album').getByRole('checkbox').tap();
  await page.getByTestId('album').getByRole('button', { name: '完成 (1)' }).tap();

  const handle = trim.locator('[data-handle=end]');
  await handle.hover();
  const { x, y } = (await handle.boundingBox())!;
  await drag(page, [x + 7, y + 20], [374, y + 20]);
  await trim.getByText('00:34').waitFor();
  await trim.getByRole('button', { name: '视频' }).tap();
  const time = () => trim.locator('video').evaluate((video) => (video as HTMLVideoElement).currentTime);
  await expect.poll(async () => Math.floor(await time())).toBe(34);
  await trim.getByRole('button', { name: '下一步' }).tap();
  // The selection can't be changed any more once the video is being cut.
  await drag(page, [367, y + 20], [250, y + 20], { steps: 4 });

  const cover = page.getByTestId('video_cover');
  const strip = cover.getByTestId('cover_strip');
  await strip.locator('img').nth(14).waitFor();
  await strip.tap({ position: { x: 200, y: 25 } });
  await screenshot('video_cover');
  await cover.getByRole('button', { name: '下一步' }).tap();
  await publish.getByTestId('publish_video').waitFor();

  const text = `听水声 ${clock()}`;
  await publish.getByTestId('publish_text').tap();
  await page.keyboard.type(text);
  await post.tap();
  await page.getByText('发布成功').waitFor();
  const { video, postId } = (await fetchOwnPosts(demoAccounts[1]!)).withText(text);
  expect(video).toMatchObject({ coverWidth: 720, coverHeight: 1280, videoDuration: 30 });

  await openLink(page, `quonapp://post/video?id=${postId}`);
  const playing = () =>
    page
      .locator('video')
      .evaluateAll((videos) => videos.some((video) => (video as HTMLVideoElement).currentTime > 0));
  await expect.poll(playing, longTimeout).toBe(true);
});

it.each([
  ['while it uploads the third photo', 'PUT'],
  ['before it receives the response to the post', 'Publish'],
])('a post is published exactly once if the app is killed %s', async (_, lostRequest) => {
  const account = await newUser();
  const { page, restart, errors } = await signedInPhone({}, account);
  let isLost = false;
  let uploads = 0;
  await page.routeWebSocket('**/rpc', (phone) => {
    const host = phone.connectToServer();
    host.onMessage((data) => isLost || phone.send(data));
    phone.onMessage((data) => {
      host.send(data);
      if (parseRpcRequest(data)?.path.endsWith(`Post/${lostRequest}`)) isLost = true;
    });
  });
  await page.route(/quon-audit/, (route) => {
    if (route.request().method() !== 'PUT' || ++uploads !== 3 || lostRequest !== 'PUT')
      return route.continue();
    isLost = true;
  });
  await restart();
  const { post, publish } = await openPublish(page);
  await choose(page, photo('autumn-hills'), photo('blue-brush'), photo('bridge-cables'));
  const text = `没等到回音 ${clock()}`;
  await publish.getByTestId('publish_text').tap();
  await page.keyboard.type(text);
  await post.tap();
  await expect.poll(() => isLost, longTimeout).toBe(true);
  isLost = false;
  await restart();
  errors.length = 0;
  await page.getByText('发布成功').waitFor();
  // Photos that were uploaded before aren't uploaded again.
  expect(uploads).toBe(lostRequest === 'PUT' ? 4 : 3);
  expect((await fetchOwnPosts(account)).count(text)).toBe(1);
  const nextForm = await openPublish(page);
  await expect.poll(() => nextForm.publish.getByTestId('publish_text').textContent()).not.toContain(text);
});

it('holding the shutter records a video with sound, even without a network', async () => {
  const { page, errors } = await signedInPhone({ permissions: ['camera', 'microphone'] });
  const { publish } = await openPublish(page);
  const encoder = page.waitForResponse(/aacEncoderWorker/);
  await publish.getByRole('button', { name: '拍照' }).first().tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  const shutter = page.getByTestId('shutter');
  await expect.poll(() => shutter.isEnabled(), { timeout: 10_000 }).toBe(true);
  await (await encoder).finished();

  await page.context().setOffline(true);
  await shutter.hover();
  await page.mouse.down();
  await page.waitForTimeout(4500);
  await page.mouse.up();

  // The user leaves the app before the recording has been processed. The video must not start to play then.
  await page.evaluate(() => document.dispatchEvent(new Event('freeze')));
  const taken = page.getByTestId('taken');
  const playButton = taken.getByRole('button', { name: '视频', pressed: false });
  await playButton.waitFor();
  await page.evaluate(() => document.dispatchEvent(new Event('resume')));
  await playButton.tap();
  const decodedAudioBytes = () =>
    taken
      .locator('video')
      .evaluate((video) => (video as unknown as ChromiumVideo).webkitAudioDecodedByteCount);
  await expect.poll(decodedAudioBytes).toBeGreaterThan(0);
  await page.context().setOffline(false);

  // The video pauses while another page covers it.
  await openLink(page, '/me_setting_index');
  const isPaused = () => taken.locator('video').evaluate((video) => (video as HTMLVideoElement).paused);
  await expect.poll(isPaused, { timeout: 5000 }).toBe(true);
  await page.goBack();
  await taken.getByText('确认').tap();
  await page.getByTestId('video_cover').getByRole('button', { name: '下一步' }).tap();
  await publish.getByTestId('publish_video').waitFor();
  expect(errors.splice(0).filter((error) => !error.includes('ERR_INTERNET_DISCONNECTED'))).toEqual([]);
});

it('a video in a format that browsers don’t support is converted, so that it can be played and saved', async () => {
  const { postId } = await findPostWithVideo();
  const { page, errors } = await signedInPhone();
  await page.route(/fetch.*\.mp4/, (route) => route.fulfill({ path: 'journeys/support/oldFormat.mp4' }));
  // The connection breaks while the large converter is being downloaded.
  await page.context().route(/ffmpeg-core.*wasm/, (route) => route.abort(), { times: 1 });
  await openLink(page, `quonapp://post/video?id=${postId}`);
  const hasFailed = () => errors.some((error) => error.includes('Failed to fetch'));
  await expect.poll(hasFailed, longTimeout).toBe(true);
  errors.length = 0;
  await page.evaluate(() => dispatchEvent(new Event('online')));
  const width = () => page.locator('video').evaluate((video) => (video as HTMLVideoElement).videoWidth);
  await expect.poll(width, { timeout: 40_000 }).toBe(368);

  await openLink(page, `quonapp://post?id=${postId}`);
  await page.getByTestId('post_image').getByRole('button', { name: '视频' }).tap();
  const saved = page.waitForEvent('download');
  await page.getByTestId('video_show').getByRole('button', { name: '保存' }).tap();
  await saved;
  await page.getByText('保存成功').waitFor();
});

it('a damaged video is converted only once, and not again whenever the network returns', async () => {
  const { postId } = await findPostWithVideo();
  const { page, errors } = await signedInPhone();
  const body = Buffer.from('\0\0\0\x18ftypmp42\0\0\0\0mp42isom and no pictures');
  await page.route(/fetch.*\.mp4/, (route) => route.fulfill({ body, contentType: 'video/mp4' }));
  await openLink(page, `quonapp://post/video?id=${postId}`);
  const isRejected = () => errors.some((error) => error.includes('in no known format'));
  await expect.poll(isRejected, { timeout: 40_000 }).toBe(true);
  const predicate = (worker: Worker) => worker.url().includes('conversionWorker');
  const secondWorker = page.waitForEvent('worker', { predicate, timeout: 3000 }).catch(() => undefined);
  await page.evaluate(() => dispatchEvent(new Event('online')));
  expect(await secondWorker).toBeUndefined();
  errors.length = 0;
});

/** Chromium's video elements count the audio bytes that they have decoded. */
interface ChromiumVideo {
  webkitAudioDecodedByteCount: number;
}

it('a post’s city is stored in Chinese and shown in the reader’s language', async () => {
  const shanghai = { latitude: 31.2304, longitude: 121.4737 };
  const options = { geolocation: shanghai, permissions: ['geolocation'] };
  const { page } = await signedInPhone({ ...options, language: 'en' }, demoAccounts[0]);
  await page.getByTestId('tab_post').tap();
  await page.getByRole('button', { name: 'Post', exact: true }).tap();
  const publish = page.getByTestId('publish');
  await publish.getByRole('button', { name: 'Location' }).tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await page.getByTestId('location_picker').getByRole('button', { name: 'Shanghai' }).first().tap();
  await publish.getByText('Shanghai').waitFor();
  await publish.getByTestId('publish_text').tap();
  const text = `Here ${clock()}`;
  await page.keyboard.type(text);
  await publish.getByRole('button', { name: 'Post', exact: true }).tap();
  await publish.waitFor({ state: 'detached' });

  const findPost = async () => (await fetchOwnPosts(demoAccounts[0]!)).withText(text);
  await expect.poll(async () => (await findPost())?.address, { timeout: 10_000 }).toBe('上海');
  await openLink(page, `quonapp://post?id=${(await findPost()).postId}`);
  await page.getByTestId('post_image').getByText('Shanghai').first().waitFor();
});

/*
 * Publishes posts with photos, videos and a place through the same form a user fills in, and
 * checks the stored result with fetchOwnPosts. A test opens the form with openPublishForm, adds
 * media from the library or the camera, writes a text and submits. Most texts carry the time of
 * day, because the text is what finds the post again among those of the account. Publishing goes
 * on after the form has closed, so a test waits for the notice before it asks the server. Steps
 * that depend on uploads, cameras or playback are polled, in part with a longer timeout.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { demoAccounts } from '../backend/seed/demoAccounts';
import { newUser } from './support/backEnd';
import { drag } from './support/drag';
import { longTimeout } from './support/longTimeout';
import { openLink } from './support/openLink';
import { fetchOwnPosts, scrollToPost } from './support/posts';
import { repeatVideo } from './support/repeatVideo';
import { parseRpcRequest } from './support/rpc';
import { signedInPhone } from './support/signIn';

const photo = (name: string) => `backend/seed/photos/${name}.jpg`;

/** Appends the time to make the text of each post unique. A longer number could contain a blocked word. */
const uniqueText = (text: string) => `${text} ${new Date().toTimeString().slice(0, 8)}`;

/** Opens the form for a new post from the Posts tab. */
async function openPublishForm(page: Page) {
  // Also works for a second post in the same test, as long as the tab bar can be reached.
  await page.getByTestId('tab_post').tap();
  await page.getByRole('button', { name: zh.publish }).tap();
  const form = page.getByTestId('publish');
  await form.waitFor();
  return {
    form,
    submit: () => form.getByRole('button', { name: zh.publish }).tap(),
    waitUntilPublished: () => page.getByText(zh.published).waitFor(),
    // The keyboard types into whatever has the focus, so the tap on the text field has to come
    // first.
    async write(text: string) {
      await form.getByTestId('publish_text').tap();
      await page.keyboard.type(text);
    },
  };
}

/** Adds files to the phone's photo library, and selects them for the post. */
async function chooseMedia(
  page: Page,
  files: string[] | { name: string; mimeType: string; buffer: Buffer },
): Promise<void> {
  // The listener has to be in place before the taps that open the file dialog, and it's awaited
  // only after them. Awaiting it here would block forever, because nothing would open the dialog.
  const fileDialog = page.waitForEvent('filechooser');
  await page.getByTestId('publish').getByRole('button', { name: zh.album }).tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await (await fileDialog).setFiles(files);
  // The button shows how many photos are selected so far. One is enough: photos that are added later are
  // selected as well.
  await page
    .getByTestId('album')
    .getByRole('button', { name: `${zh.done} (` })
    .tap();
}

it('photos are published in the order into which the user has dragged them', async () => {
  const account = await newUser();
  const { page, screenshot } = await signedInPhone({}, account);
  const { form, write, submit, waitUntilPublished } = await openPublishForm(page);
  await chooseMedia(page, [photo('autumn-hills'), photo('blue-brush'), photo('bridge-cables')]);
  const photos = form.getByTestId('publish_photos').getByRole('button', { name: zh.image });
  await expect.poll(() => photos.count()).toBe(3);
  // The library covers the form while it closes, and a drag would hit it instead of the photos.
  await page.getByTestId('album').waitFor({ state: 'detached' });

  const pointIn = async (index: number) => {
    const { x, y } = (await photos.nth(index).boundingBox())!;
    return [x + 50, y + 50] as const;
  };
  // Both points are measured before anything moves, since the photos change places during the
  // drag. They lie 50 pixels inside the corner of a photo.
  const [first, last] = [await pointIn(0), await pointIn(2)];
  // A long press without a movement neither moves nor opens the photo.
  await drag(page, last, last, { holdMs: 700 });
  // Movement starts when the form has marked a photo as dragged. A fixed delay could be too short
  // on a slow machine, and the gesture would then be taken for a scroll.
  const holdUntil = () => form.locator('[data-dragged]').waitFor();
  // Takes the third photo to the first place: hills, brush, bridge becomes bridge, hills, brush.
  await drag(page, last, first, { holdUntil, restMs: 300 });
  const text = uniqueText('桥先放前面');
  await write(text);
  await screenshot('publish');
  await submit();
  await form.waitFor({ state: 'detached' });
  await waitUntilPublished();

  // Reads the order from the stored post, because the form could show the right order and still
  // send another one.
  const { images } = (await fetchOwnPosts(account)).withText(text);
  // Only the photo of the bridge is square. It was dragged to the first place.
  expect(images.map(({ width, height }) => width === height)).toEqual([true, false, false]);
});

it('other users can see and like a new post that moderators have approved', async () => {
  const account = await newUser();
  const author = await signedInPhone({}, account);
  const { write, submit, waitUntilPublished } = await openPublishForm(author.page);
  await chooseMedia(author.page, [photo('autumn-hills')]);
  const text = uniqueText('秋天的山');
  await write(text);
  await submit();
  await waitUntilPublished();
  const ownPosts = await fetchOwnPosts(account);
  const { postId } = ownPosts.withText(text);
  // The post has to be approved before the second phone looks for it in the public list.
  await ownPosts.approve(postId);

  const reader = await signedInPhone();
  await reader.page.getByTestId('tab_post').tap();
  const tile = await scrollToPost(reader.page.getByTestId('public'), `fall_post_${postId}`);
  await tile.locator('img').first().waitFor();
  await tile.getByRole('button', { name: zh.like }).tap();
  // Fetches the author's posts again for every attempt, so the like has to travel from the
  // reader's phone to the server to be counted.
  const countLikes = async () => (await fetchOwnPosts(account)).withText(text).likeCount;
  await expect.poll(countLikes, longTimeout).toBe(1);
});

it('a video can be cut to 30 seconds, published with a cover, and played', async () => {
  const account = await newUser();
  const { page, screenshot } = await signedInPhone({}, account);
  const { form, write, submit, waitUntilPublished } = await openPublishForm(page);
  // The video is 63.6 seconds long. The photo library rounds this up to 64.
  const buffer = await repeatVideo('backend/seed/videos/brook.mp4', 7);
  await chooseMedia(page, { name: 'brook.mp4', mimeType: 'video/mp4', buffer });

  // The user leaves the editor, and chooses the same video again.
  const trimPage = page.getByTestId('video_trim');
  await trimPage.getByRole('button', { name: zh.back }).tap();
  await trimPage.waitFor({ state: 'detached' });
  // The video is already in the library, so this time there is neither a file dialog nor a
  // permission notice, and chooseMedia can't be used.
  await form.getByRole('button', { name: zh.album }).tap();
  await page.getByTestId('album').getByRole('checkbox').tap();
  await page
    .getByTestId('album')
    .getByRole('button', { name: `${zh.done} (1)` })
    .tap();

  // The selection is always 30 seconds long, so dragging its end to the right moves its start to second 34.
  const endHandle = trimPage.locator('[data-handle=end]');
  // Hovering waits until the handle has stopped moving. Its position would otherwise be measured
  // during the page's opening animation.
  await endHandle.hover();
  const { x, y } = (await endHandle.boundingBox())!;
  // Pulls the end of the selection to the right edge of the 375 pixel wide screen. With a length
  // of 64 seconds and a selection of 30, the start ends up at 64 - 30 = 34.
  await drag(page, [x + 7, y + 20], [374, y + 20]);
  await trimPage.getByText('00:34').waitFor();
  await trimPage.getByRole('button', { name: zh.video }).tap();
  const currentTime = () =>
    trimPage.locator('video').evaluate((video) => (video as HTMLVideoElement).currentTime);
  // Rounding down accepts any moment within second 34, because the video is playing while it's
  // measured.
  await expect.poll(async () => Math.floor(await currentTime())).toBe(34);
  await trimPage.getByRole('button', { name: zh.next }).tap();
  // The selection can no longer be changed while the video is being cut.
  await drag(page, [367, y + 20], [250, y + 20], { steps: 4 });

  const coverPage = page.getByTestId('video_cover');
  const frames = coverPage.getByTestId('cover_strip');
  // Counting starts at 0, so this waits for the fifteenth frame. A tap on a strip that is still
  // filling could choose a cover that isn't there yet.
  await frames.locator('img').nth(14).waitFor();
  await frames.tap({ position: { x: 200, y: 25 } });
  await screenshot('video_cover');
  await coverPage.getByRole('button', { name: zh.next }).tap();
  await form.getByTestId('publish_video').waitFor();
  const text = uniqueText('听水声');
  await write(text);
  await submit();
  await waitUntilPublished();

  const { video, postId } = (await fetchOwnPosts(account)).withText(text);
  // The duration shows that the cut video was uploaded, and not the original of more than a
  // minute.
  expect(video).toMatchObject({ coverWidth: 720, coverHeight: 1280, videoDuration: 30 });
  await openLink(page, `quonapp://post/video?id=${postId}`);
  const isPlaying = () =>
    page
      .locator('video')
      .evaluateAll((videos) => videos.some((video) => (video as HTMLVideoElement).currentTime > 0));
  // Several videos can be in the page at once, so it's enough if one of them has advanced.
  await expect.poll(isPlaying, longTimeout).toBe(true);
});

// `lastRequest` names the request that is cut off, and `uploadCount` is the number of uploads in
// both runs of the app together. In the first row, uploads 1 and 2 succeed, number 3 hangs and is
// repeated as number 4. In the second row all three succeed before the cut, so the restarted app
// must not upload any of them again.
it.each([
  // The third photo is uploaded again after the restart.
  ['while it uploads the third photo', { lastRequest: 'PUT', uploadCount: 4 }],
  ['before it receives the response to the post', { lastRequest: 'Publish', uploadCount: 3 }],
])('a post is published exactly once if the app is killed %s', async (_, { lastRequest, uploadCount }) => {
  const account = await newUser();
  const { page, restart } = await signedInPhone({}, account);
  /** While this is set, the phone receives no responses. */
  let isConnectionLost = false;
  // Lives in the test and not in the page, so it keeps counting across the restart.
  let uploads = 0;
  await page.routeWebSocket('**/rpc', (phone) => {
    const host = phone.connectToServer();
    // Messages from the server are dropped while the connection counts as lost.
    host.onMessage((data) => isConnectionLost || phone.send(data));
    phone.onMessage((data) => {
      // The request is passed on before the connection is cut. The server therefore creates the
      // post, and the phone merely doesn't hear of it, which is the case in which a careless retry
      // would publish twice.
      host.send(data);
      if (parseRpcRequest(data)?.path.endsWith(`Post/${lastRequest}`)) isConnectionLost = true;
    });
  });
  await page.route(/quon-audit/, (route) => {
    const isUpload = route.request().method() === 'PUT';
    if (isUpload) uploads++;
    // Applies to the third upload of the first row. In the second row, the cut is made by the
    // socket handler above.
    const isInterrupted = isUpload && uploads === 3 && lastRequest === 'PUT';
    // An interrupted request is neither continued nor aborted. It stays pending, so the app sees
    // no error that it could react to before it's killed.
    if (!isInterrupted) return route.continue();
    isConnectionLost = true;
  });
  // A socket that was opened before the route was set up isn't intercepted, so the app has to
  // start again and connect anew.
  await restart();
  const { write, submit, waitUntilPublished } = await openPublishForm(page);
  await chooseMedia(page, [photo('autumn-hills'), photo('blue-brush'), photo('bridge-cables')]);
  const text = uniqueText('没等到回音');
  await write(text);
  await submit();
  await expect.poll(() => isConnectionLost, longTimeout).toBe(true);
  // Cleared before the restart, or the new run of the app would get no responses either.
  isConnectionLost = false;
  await restart();
  await waitUntilPublished();
  expect(uploads).toBe(uploadCount);
  expect((await fetchOwnPosts(account)).count(text)).toBe(1);
  const { form: nextForm } = await openPublishForm(page);
  // The text must not come back as a draft in the next form, where the user could send it a second
  // time by mistake.
  await expect.poll(() => nextForm.getByTestId('publish_text').textContent()).not.toContain(text);
});

/** Opens the camera from the form for a new post. */
async function openCamera(page: Page): Promise<void> {
  await page.getByTestId('publish').getByRole('button', { name: zh.takePhoto }).first().tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  // The shutter button is disabled until the camera is ready, and holding it earlier would record
  // nothing.
  await expect.poll(() => page.getByTestId('shutter').isEnabled(), longTimeout).toBe(true);
}

/** Holds the shutter button long enough to record a video. */
async function recordVideo(page: Page): Promise<void> {
  // Puts the mouse over the button, because `down()` presses wherever the pointer happens to be.
  await page.getByTestId('shutter').hover();
  await page.mouse.down();
  await page.waitForTimeout(4500);
  await page.mouse.up();
}

/** Chromium's video elements count the audio bytes that they have decoded. */
interface ChromiumVideo {
  webkitAudioDecodedByteCount: number;
}

it('holding the shutter button records a video with sound, even without a network', async () => {
  const { page } = await signedInPhone({ permissions: ['camera', 'microphone'] });
  const { form } = await openPublishForm(page);
  // Registered before the camera opens, since the response could arrive before a later listener.
  // The download has to be complete before the network is cut, or there would be no encoder for
  // the sound.
  const audioEncoder = page.waitForResponse(/aacEncoderWorker/);
  await openCamera(page);
  await (await audioEncoder).finished();
  await page.context().setOffline(true);
  await recordVideo(page);

  // The user leaves the app before the recording has been processed. The video must not start to play then.
  await page.evaluate(() => document.dispatchEvent(new Event('freeze')));
  const preview = page.getByTestId('taken');
  // Matches the button only while it isn't pressed, that is, while the video is paused. If the
  // video started by itself, the wait below would fail.
  const playButton = preview.getByRole('button', { name: zh.video, pressed: false });
  await playButton.waitFor();
  await page.evaluate(() => document.dispatchEvent(new Event('resume')));
  await playButton.tap();
  const decodedAudioBytes = () =>
    preview
      .locator('video')
      .evaluate((video) => (video as unknown as ChromiumVideo).webkitAudioDecodedByteCount);
  // Bytes of decoded sound prove that the recording has an audio track, which the playing time
  // alone wouldn't show.
  await expect.poll(decodedAudioBytes).toBeGreaterThan(0);
  await page.context().setOffline(false);

  // The video pauses while another page covers it.
  await openLink(page, '/me_setting_index');
  const isPaused = () => preview.locator('video').evaluate((video) => (video as HTMLVideoElement).paused);
  await expect.poll(isPaused).toBe(true);
  await page.goBack();
  await preview.getByText(zh.confirm).tap();
  await page.getByTestId('video_cover').getByRole('button', { name: zh.next }).tap();
  await form.getByTestId('publish_video').waitFor();
});

it('a tap plays a recorded video that the browser refuses to play by itself', async () => {
  const { page } = await signedInPhone({ permissions: ['camera', 'microphone'] });
  await openPublishForm(page);
  await openCamera(page);
  // Refuses a single call. The replacement first restores the original method and then throws the
  // error a browser gives for blocked autoplay, so the first attempt fails and the later tap
  // reaches the real `play`.
  await page.evaluate(() => {
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = async () => {
      HTMLMediaElement.prototype.play = play;
      throw new DOMException('', 'NotAllowedError');
    };
  });
  await recordVideo(page);
  const preview = page.getByTestId('taken');
  await preview.getByRole('button', { name: zh.video, pressed: false }).tap();
  const playedSeconds = () =>
    preview.locator('video').evaluate((video) => (video as HTMLVideoElement).currentTime);
  await expect.poll(playedSeconds).toBeGreaterThan(0);
});

it('the city of a post is shown in the reader’s language', async () => {
  const [account] = demoAccounts;
  const shanghai = { latitude: 31.2304, longitude: 121.4737 };
  const options = { geolocation: shanghai, permissions: ['geolocation'] };
  // The app runs in English here, which is why the buttons are looked up by literal English names
  // and not through the Chinese texts.
  const { page } = await signedInPhone({ ...options, language: 'en' }, account);
  await page.getByTestId('tab_post').tap();
  await page.getByRole('button', { name: 'Post', exact: true }).tap();
  const form = page.getByTestId('publish');
  await form.getByRole('button', { name: 'Location' }).tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await page.getByTestId('location_picker').getByRole('button', { name: 'Shanghai' }).first().tap();
  await form.getByText('Shanghai').waitFor();
  await form.getByTestId('publish_text').tap();
  const text = uniqueText('Here');
  await page.keyboard.type(text);
  await form.getByRole('button', { name: 'Post', exact: true }).tap();
  await form.waitFor({ state: 'detached' });

  const findPost = async () => (await fetchOwnPosts(account!)).withText(text);
  // The post is missing until the upload is done, hence the optional access. The stored address is
  // Chinese although the author saw Shanghai, so the English name on the post's page has to come
  // from a translation for the reader.
  await expect.poll(async () => (await findPost())?.address, longTimeout).toBe('上海');
  await openLink(page, `quonapp://post?id=${(await findPost()).postId}`);
  await page.getByTestId('post_image').getByText('Shanghai').first().waitFor();
});

/*
 * Checks a post with a video and its comments, as a signed-in user sees them. `openVideoPost`
 * returns only once the video plays and its progress bar is visible, so that tests can tap or drag
 * at once. `openComments` builds on it and adds the sheet with the comments after that has stopped
 * moving. Whether the video plays is read from its `paused` property, which is polled where the
 * app needs time to react.
 */
import type { Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { injectFault, newUser } from './support/backEnd';
import { drag } from './support/drag';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { openLink } from './support/openLink';
import { findPostWithVideo } from './support/posts';
import { signedInPhone } from './support/signIn';

const PORTRAIT = { width: 375, height: 812 };
const LANDSCAPE = { width: 812, height: 375 };

/**
 * Only sends the event to the app's listeners. The browser itself doesn't freeze the page, so the
 * test can go on reading from it.
 */
const dispatch = (page: Page, event: 'freeze' | 'resume') =>
  page.evaluate((name) => document.dispatchEvent(new Event(name)), event);

const videoIn = (page: Page) => page.getByTestId('post_video').locator('video');

const isPaused = (page: Page) => videoIn(page).evaluate((video: HTMLVideoElement) => video.paused);
const untilPaused = (page: Page) => expect.poll(() => isPaused(page), longTimeout).toBe(true);
const untilPlaying = (page: Page) => expect.poll(() => isPaused(page), longTimeout).toBe(false);

async function openVideoPost() {
  const { postId } = await findPostWithVideo();
  const phone = await signedInPhone({}, await newUser());
  const { page } = phone;
  await openLink(page, `quonapp://post/video?id=${postId}`);
  await untilPlaying(page);
  const post = page.getByTestId('post_video');
  const progressBar = post.getByRole('slider');
  await expectVisible(progressBar);
  // The top of the progress bar serves as the bottom of the video, and `tapVideo` taps 150 pixels
  // above it. With the bar at 700, that is y = 550.
  const { y: bottomOfVideo } = (await progressBar.boundingBox())!;
  return {
    ...phone,
    post,
    progressBar,
    like: post.getByRole('button', { name: zh.like }).first(),
    /** Taps between the post's text and its buttons. */
    tapVideo: () => page.touchscreen.tap(250, bottomOfVideo - 150),
  };
}

describe('a video post', () => {
  it('doesn’t start to play while the app is in the background', async () => {
    const { postId } = await findPostWithVideo();
    const reader = await newUser();
    const { page } = await signedInPhone({}, reader);
    // The video arrives only after the user has left the app.
    await injectFault(reader, '/feed.v1.Post/GetDetail', { delay: 1000 });
    await openLink(page, `quonapp://post/video?id=${postId}`);
    // The delay of the answer leaves a second to send this event, so the video arrives when the
    // app already counts as being in the background.
    await dispatch(page, 'freeze');
    const hasLoaded = () =>
      videoIn(page).evaluate((video: HTMLVideoElement) => video.readyState === video.HAVE_ENOUGH_DATA);
    // With enough data the video could play, so the check for a pause below can't pass just
    // because nothing has loaded.
    await expect.poll(hasLoaded, longTimeout).toBe(true);
    expect(await isPaused(page)).toBe(true);
    await dispatch(page, 'resume');
    await untilPlaying(page);
  });

  it('pauses and continues when the user taps it', async () => {
    const { page, tapVideo } = await openVideoPost();
    await tapVideo();
    await untilPaused(page);
    await tapVideo();
    await untilPlaying(page);
  });

  it('pauses and continues when the user presses its play button with the keyboard', async () => {
    const { page, post } = await openVideoPost();
    const playButton = post.getByRole('button', { name: zh.video });
    await playButton.press('Enter');
    await untilPaused(page);
    await playButton.press('Enter');
    await untilPlaying(page);
  });

  it('doesn’t close when the user drags its progress bar to the right', async () => {
    const { page, post, progressBar } = await openVideoPost();
    const { y, height } = (await progressBar.boundingBox())!;
    await drag(page, [20, y + height / 2], [300, y + height / 2]);
    await expectVisible(post.getByRole('button', { name: zh.forward }));
  });

  it('isn’t liked when the user taps it twice slowly', async () => {
    const { page, like, tapVideo } = await openVideoPost();
    // The test ends by expecting no like, so it has to start without one.
    if ((await like.getAttribute('aria-pressed')) === 'true') await like.tap();
    // Keeps the page busy for 1000 ms, so that it handles both taps right after each other,
    // although they were made 500 ms apart. The app can tell them from a double tap only by the
    // time of the touches, not by the time at which its handlers run. This isn't awaited yet,
    // because the taps have to arrive in the meantime.
    const busyPhone = page.evaluate(() => {
      for (const end = performance.now() + 1000; performance.now() < end; );
    });
    const firstTap = tapVideo();
    await page.waitForTimeout(500);
    await Promise.all([busyPhone, firstTap, tapVideo()]);
    // If the app took the taps for a double tap, it would like the post within this time.
    await page.waitForTimeout(500);
    expect(await like.getAttribute('aria-pressed')).toBe('false');
  });
});

describe('the comments of a video post', () => {
  async function openComments() {
    const opened = await openVideoPost();
    const { page, post } = opened;
    await post
      .getByRole('button', { name: new RegExp(`^${zh.comment}`) })
      .first()
      .tap();
    const comments = page.getByTestId('comments_sheet');
    const title = comments.getByText(zh.comments, { exact: true });
    await comments
      .getByTestId(/^comment_\d/)
      .first()
      .waitFor();
    // Waits until the sheet has stopped moving.
    await title.tap({ trial: true });
    await expectVisible(title);
    return { ...opened, comments, title, videoBox: () => post.locator('video').boundingBox() };
  }

  it('stay visible above the keyboard, and the video doesn’t move', async () => {
    const { page, comments, title, videoBox, screenshot } = await openComments();
    await screenshot('video');
    await comments.getByRole('button', { name: zh.reply }).first().tap();
    // Measured after the tap on the reply button, so that the comparison covers just the shrinking
    // of the window from 812 to 470 pixels.
    const boxBefore = await videoBox();
    const viewportAboveKeyboard = { width: 375, height: 470 };
    await page.setViewportSize(viewportAboveKeyboard);
    await expectVisible(title);
    expect(await videoBox()).toEqual(boxBefore);
  });

  it('leave enough room for the whole video when the phone is rotated', async () => {
    const { page, videoBox } = await openComments();
    await page.setViewportSize(LANDSCAPE);
    const { y: topOfScreen } = (await page.getByTestId('screen').boundingBox())!;
    // A video that is pushed up too far would begin above the top of the screen and be cut off.
    await expect.poll(async () => (await videoBox())!.y).toBeGreaterThanOrEqual(topOfScreen);
    await page.setViewportSize(PORTRAIT);
  });

  it('are still open when the user returns from a profile', async () => {
    const { page, comments, title } = await openComments();
    await comments.getByRole('button', { name: zh.avatar }).first().tap();
    // The profile makes the video pause. Once it plays again after going back, the post is active,
    // and the comments can be checked.
    await untilPaused(page);
    await page.goBack();
    await untilPlaying(page);
    await expectVisible(title);
  });

  it('close when the user drags them down', async () => {
    const { page, post, title } = await openComments();
    const { x, y } = (await title.boundingBox())!;
    await drag(page, [x + 10, y + 10], [x + 10, y + 390]);
    await expectVisible(post.getByRole('button', { name: zh.forward }));
  });
});

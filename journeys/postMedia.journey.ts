import type { Locator, Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { fetchControlList, injectFault, newUser } from './support/backEnd';
import { drag, moveFingers } from './support/drag';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { openLink } from './support/openLink';
import { findPostWithPhotos, findPostWithVideo, newPost } from './support/posts';
import { signedInPhone } from './support/signIn';

const openPost = async (page: Page, postId: number) => {
  await openLink(page, `quonapp://post?id=${postId}`);
  const post = page.getByTestId('post_image');
  await post.getByTestId('bottom').waitFor();
  return post;
};

it('a post’s photos can be zoomed, swiped, liked and dragged away in the full-screen viewer', async () => {
  const { postId, images } = await findPostWithPhotos(3);
  const { page, screenshot } = await signedInPhone();
  const post = await openPost(page, postId);
  const liked = post.getByRole('button', { name: /^点赞/ }).first();
  const before = await liked.getAttribute('aria-pressed');
  await post.getByRole('button', { name: '图片' }).first().tap();
  const viewer = page.getByTestId('viewer');
  await viewer.getByText(`1/${images.length}`).waitFor();
  const photoWidth = async () => (await viewer.locator('[data-shown=true] img').first().boundingBox())!.width;
  const screenWidth = page.viewportSize()!.width;
  await expect.poll(photoWidth).toBe(screenWidth);

  // The fingers are on the author's row, which must let them through to the photo.
  const pinch = (from: number, to: number) =>
    moveFingers(page, (share) => {
      const distance = from + (to - from) * share;
      return [
        [187 - distance, 650],
        [187 + distance, 650],
      ];
    });
  await pinch(40, 100);
  await expect.poll(photoWidth).toBeGreaterThan(screenWidth * 1.5);

  // A photo that is zoomed and moved still fills the screen after the phone is rotated.
  await drag(page, [100, 600], [330, 600]);
  await page.setViewportSize({ width: 812, height: 375 });
  await expect
    .poll(async () => {
      const [photo, box] = await Promise.all([
        viewer.locator('[data-shown=true] img').first().boundingBox(),
        viewer.boundingBox(),
      ]);
      return photo!.x < box!.x + 1 && photo!.x + photo!.width > box!.x + box!.width - 1;
    })
    .toBe(true);
  await page.setViewportSize({ width: 375, height: 812 });

  await pinch(100, 20);
  await expect.poll(photoWidth).toBe(screenWidth);
  await drag(page, [300, 400], [60, 400]);
  await viewer.getByText(`2/${images.length}`).waitFor();
  await viewer.getByRole('button', { name: /^点赞/ }).tap();
  await screenshot('viewer');

  // The rotated phone shows the same photo.
  await page.setViewportSize({ width: 812, height: 375 });
  const leftOf = async (part: Locator) => (await part.boundingBox())!.x;
  await expect.poll(() => leftOf(viewer.locator('[data-shown=true]'))).toBeCloseTo(await leftOf(viewer));
  await page.setViewportSize({ width: 375, height: 812 });

  // A short drag doesn't close the viewer.
  await drag(page, [180, 400], [180, 450], { restMs: 150 });
  await viewer.getByText(`2/${images.length}`).waitFor();
  await drag(page, [180, 400], [180, 600]);
  await viewer.waitFor({ state: 'detached' });
  expect(await liked.getAttribute('aria-pressed')).toBe(String(before !== 'true'));
});

it('a video post plays only while its page is visible, and shrinks above the comments', async () => {
  const { postId } = await findPostWithVideo();
  const reader = await newUser();
  const { page, screenshot } = await signedInPhone({}, reader);
  const isPaused = () => page.evaluate(() => document.querySelector('video')?.paused ?? true);
  const expectPaused = (paused: boolean) => expect.poll(isPaused, { timeout: 10_000 }).toBe(paused);
  const dispatch = (event: string) => page.evaluate((name) => document.dispatchEvent(new Event(name)), event);

  // The video arrives while the app is in the background.
  await injectFault(reader, '/feed.v1.Post/GetDetail', { delay: 1000 });
  await openLink(page, `quonapp://post/video?id=${postId}`);
  await dispatch('freeze');
  const post = page.getByTestId('post_video');
  await post.locator('video').waitFor();
  await expectPaused(true);
  await dispatch('resume');
  await expectPaused(false);

  const playButton = post.getByRole('button', { name: '视频' });
  await playButton.press('Enter');
  await expectPaused(true);
  await playButton.press('Enter');
  await expectPaused(false);
  const slider = post.getByRole('slider');
  await expectVisible(slider);
  const { y } = (await slider.boundingBox())!;
  await drag(page, [20, y + 10], [300, y + 10]);

  // Taps between the text and the buttons reach the video.
  await page.touchscreen.tap(250, y - 150);
  await expectPaused(true);
  await page.touchscreen.tap(250, y - 150);
  await expectPaused(false);

  // A busy phone receives two slow taps at once. They must not count as a double tap, which would like the
  // post.
  const like = post.getByRole('button', { name: /^点赞/ }).first();
  if ((await like.getAttribute('aria-pressed')) === 'true') await like.tap();
  const busy = page.evaluate(() => {
    for (const end = performance.now() + 1000; performance.now() < end; );
  });
  const first = page.touchscreen.tap(250, y - 150);
  await page.waitForTimeout(500);
  await Promise.all([busy, first, page.touchscreen.tap(250, y - 150)]);
  await page.waitForTimeout(500);
  expect(await like.getAttribute('aria-pressed')).toBe('false');

  await post.getByRole('button', { name: /^评论/ }).first().tap();
  const comments = page.getByTestId('comments_sheet');
  const title = comments.getByText('评论', { exact: true });
  await expectVisible(title);
  await screenshot('video');
  await comments.getByRole('button', { name: '回复' }).first().tap();
  const videoBox = () => post.locator('video').boundingBox();
  const boxBefore = await videoBox();

  // An open keyboard leaves less room, but doesn't move the video.
  await page.setViewportSize({ width: 375, height: 470 });
  await expectVisible(title);
  expect(await videoBox()).toEqual(boxBefore);
  await page.setViewportSize({ width: 375, height: 812 });

  // On a rotated phone, the video shrinks further, so that it isn't cut off at the top.
  await page.setViewportSize({ width: 812, height: 375 });
  await expect
    .poll(async () => (await videoBox())!.y)
    .toBeGreaterThanOrEqual((await page.getByTestId('screen').boundingBox())!.y);
  await page.setViewportSize({ width: 375, height: 812 });

  await page.goBack();
  await comments.getByRole('button', { name: '头像' }).first().tap();
  await expectPaused(true);
  await page.goBack();
  await expectPaused(false);
  await expectVisible(title);
  await drag(page, [180, 320], [180, 700]);
  await expectVisible(post.getByRole('button', { name: /^转发/ }));
});

it('a video whose first request fails is requested again, not converted from an unknown format', async () => {
  const { postId } = await findPostWithVideo();
  const { page, errors } = await signedInPhone({ permissions: ['camera'] });
  let requests = 0;
  await page.route(/fetch.*\.mp4/, (route) => (requests++ === 0 ? route.abort() : route.continue()));
  let converterRequests = 0;
  page.context().on('request', (request) => {
    if (request.url().includes('ffmpeg')) converterRequests++;
  });
  await openLink(page, `quonapp://post/video?id=${postId}`);
  const time = () => page.locator('video').evaluate((video) => (video as HTMLVideoElement).currentTime);
  await expect.poll(time, longTimeout).toBeGreaterThan(0);
  expect(converterRequests).toBe(0);
  expect(errors.splice(0).every((error) => error.includes('ERR_FAILED'))).toBe(true);
});

it('a post that was sent to a chat opens from there, and disappears from the chat when its author hides it', async () => {
  const { postId, hide } = await newPost('周六六点半，城东出发，还有两个座位');
  const { page } = await signedInPhone();
  const post = await openPost(page, postId);
  await post.getByRole('button', { name: /^转发/ }).first().tap();
  await page.getByTestId('share_sheet').getByText('私信好友').tap();
  const friends = page.getByTestId('share_to_chat');
  const [friend = ''] = (await friends.getByTestId('person').first().innerText()).split('\n');
  await friends.getByRole('button', { name: '发送', exact: true }).first().tap();
  await page.getByTestId('confirm_dialog').getByText('确认').tap();
  await friends.getByText('已发送').waitFor();
  for (const layer of [friends, page.getByTestId('share_sheet'), post]) {
    await page.goBack();
    await layer.waitFor({ state: 'detached' });
  }

  await page.getByTestId('tab_chat').tap();
  const conversation = page
    .getByTestId(/^convo_item/)
    .getByText(friend)
    .first();
  await conversation.tap();
  const chat = page.getByTestId('chat');
  await chat.getByText('周六六点半').last().tap();
  await expectVisible(page.getByTestId('post_image').getByText('周六六点半，城东出发，还有两个座位'));

  await hide();
  for (const layer of [post, chat]) {
    await page.goBack();
    await layer.waitFor({ state: 'detached' });
  }
  await conversation.tap();
  await chat.getByText('该动态不可见').waitFor();
  expect(await chat.getByText('周六六点半').count()).toBe(0);
});

it('a report with a screenshot reaches the server, and its form asks before it discards the text', async () => {
  const { postId } = await newPost('转发此条领十倍好运');
  const { page, screenshot } = await signedInPhone();
  const post = await openPost(page, postId);
  await post.getByRole('button', { name: '更多' }).first().tap();
  await page.getByTestId('action_sheet').getByText('举报').tap();
  await page.getByText('肖像侵权').tap();
  const form = page.getByTestId('report_form');
  await form.getByRole('textbox').fill('这是我的照片');
  const declineToDiscard = async () => {
    const dialog = page.getByTestId('confirm_dialog');
    await dialog.getByRole('button', { name: '取消' }).tap();
    await dialog.waitFor({ state: 'detached' });
  };
  await page.goBack();
  await page.getByTestId('report_reasons').getByRole('button', { name: '取消' }).tap();
  await declineToDiscard();
  await page.getByText('肖像侵权').tap();
  await form.getByRole('button', { name: '提交' }).tap();
  await page.getByText('请上传至少一张').last().waitFor();

  const chooser = page.waitForEvent('filechooser');
  await form.getByRole('button', { name: '上传图片' }).tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  const picture = sharp({ create: { width: 900, height: 1600, channels: 3, background: '#2681ff' } });
  const buffer = await picture.png().toBuffer();
  await (await chooser).setFiles({ name: 'a.png', mimeType: 'image/png', buffer });
  const done = page.getByRole('button', { name: /^完成/ });
  await done.waitFor();
  await expect.poll(() => form.isVisible()).toBe(false);
  await openLink(page, `quonapp://post?id=${postId}&from=banner`);
  await declineToDiscard();
  await done.tap();
  await form.getByText('截图证据(1/3)').waitFor();
  await screenshot('report');
  await form.getByRole('button', { name: '提交' }).tap();
  await page.getByTestId('report_done').waitFor();
  const reports: { about: string; details: object }[] = await fetchControlList('reports');
  expect(reports.at(-1)).toMatchObject({
    about: 'post',
    details: {
      postId,
      category: '肖像侵权',
      opinion: '这是我的照片',
      screenshot: [expect.stringMatching(/^quon-/)],
    },
  });
  await page.getByTestId('report_done').getByRole('button', { name: '返回' }).tap();
  await expectVisible(post.getByText('转发此条领十倍好运'));
});

/*
 * Drives the app in a phone-sized browser page and checks what a user sees after gestures on a
 * post's photos, plus one longer journey in which a post is sent to a friend and then hidden. The
 * viewer tests start from openPhotoViewer, which signs in a phone, opens a post by its app link
 * and returns locators that are looked up afresh at every use. Positions are in pixels of a 375 ×
 * 812 screen. Sizes that change after a gesture are polled, because the layout needs time to
 * settle.
 */
import type { Locator, Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { drag, moveFingers } from './support/drag';
import { expectVisible } from './support/expectVisible';
import { openLink } from './support/openLink';
import { findPostWithPhotos, newPost } from './support/posts';
import { signedInPhone } from './support/signIn';

const PORTRAIT = { width: 375, height: 812 };
const LANDSCAPE = { width: 812, height: 375 };

async function openPost(page: Page, postId: number) {
  await openLink(page, `quonapp://post?id=${postId}`);
  const post = page.getByTestId('post_image');
  await post.getByTestId('bottom').waitFor();
  return post;
}

const boxOf = async (element: Locator) => (await element.boundingBox())!;

describe('the full-screen viewer of a post’s photos', () => {
  async function openPhotoViewer() {
    const { postId, images } = await findPostWithPhotos(3);
    const phone = await signedInPhone();
    const post = await openPost(phone.page, postId);
    await post.getByRole('button', { name: zh.image }).first().tap();
    const viewer = phone.page.getByTestId('viewer');
    // Matches whichever slide is marked as shown, so after a swipe `slide` and `photo` stand for
    // the second photo without a new lookup.
    const slide = viewer.locator('[data-shown=true]');
    const photo = slide.locator('img').first();
    const waitForPhoto = (number: number) => viewer.getByText(`${number}/${images.length}`).waitFor();
    await waitForPhoto(1);
    // The photo must reach its resting width before a test touches it, or a pinch would start from
    // a size that is still changing.
    await expect.poll(async () => (await boxOf(photo)).width).toBe(PORTRAIT.width);
    return { ...phone, post, viewer, slide, photo, waitForPhoto };
  }

  /**
   * Moves two fingers from one distance to another. They start on the author's row, which is above the photo.
   */
  const pinch = (page: Page, from: number, to: number) =>
    moveFingers(page, (progress) => {
      // In a pinch from 80 to 200, the fingers are 40 pixels from the center at progress 0 (x =
      // 147 and 227) and 100 pixels at progress 1 (x = 87 and 287).
      const distanceFromCenter = (from + (to - from) * progress) / 2;
      return [
        [187 - distanceFromCenter, 650],
        [187 + distanceFromCenter, 650],
      ];
    });

  it('zooms a photo in and out with two fingers', async () => {
    const { page, photo } = await openPhotoViewer();
    const photoWidth = async () => (await boxOf(photo)).width;
    await pinch(page, 80, 200);
    await expect.poll(photoWidth).toBeGreaterThan(PORTRAIT.width * 1.5);
    // Spreading from 80 to 200 is a factor of 2.5, and this pinch is a factor of 0.2. Together
    // they'd leave half the original width, so the photo has to spring back to exactly 375.
    await pinch(page, 200, 40);
    await expect.poll(photoWidth).toBe(PORTRAIT.width);
  });

  it('still fills the screen with a zoomed photo after the phone was rotated', async () => {
    const { page, viewer, photo } = await openPhotoViewer();
    await pinch(page, 80, 200);
    // Shifts the zoomed photo sideways, so that the rotation has to correct its position as well
    // as its size.
    await drag(page, [100, 600], [330, 600]);
    await page.setViewportSize(LANDSCAPE);
    const fillsScreen = async () => {
      const [{ x, width }, screen] = await Promise.all([boxOf(photo), boxOf(viewer)]);
      // Either edge may be up to one pixel inside the screen, which tolerates rounding but no
      // visible gap.
      return x < screen.x + 1 && x + width > screen.x + screen.width - 1;
    };
    await expect.poll(fillsScreen).toBe(true);
  });

  it('still shows the same photo after the phone was rotated', async () => {
    const { page, viewer, slide, waitForPhoto } = await openPhotoViewer();
    await drag(page, [300, 400], [60, 400]);
    await waitForPhoto(2);
    await page.setViewportSize(LANDSCAPE);
    await expect.poll(async () => (await boxOf(slide)).x).toBeCloseTo((await boxOf(viewer)).x);
    await waitForPhoto(2);
  });

  it('closes only when the user drags the photo far enough down', async () => {
    const { page, viewer, waitForPhoto, screenshot } = await openPhotoViewer();
    await screenshot('viewer');
    // The finger moves just 50 pixels and rests before it's lifted, so the drag has neither the
    // distance nor the speed of a closing swipe.
    await drag(page, [180, 400], [180, 450], { restMs: 150 });
    await waitForPhoto(1);
    await drag(page, [180, 400], [180, 600]);
    await viewer.waitFor({ state: 'detached' });
  });

  it('updates the like button on the post’s page', async () => {
    const { page, post, viewer } = await openPhotoViewer();
    const likeOnPage = post.getByRole('button', { name: zh.like }).first();
    // The post is an existing one that may already be liked, so the test compares with the state
    // before the tap instead of expecting a fixed one.
    const wasLiked = (await likeOnPage.getAttribute('aria-pressed')) === 'true';
    await viewer.getByRole('button', { name: zh.like }).tap();
    await page.goBack();
    await viewer.waitFor({ state: 'detached' });
    expect(await likeOnPage.getAttribute('aria-pressed')).toBe(String(!wasLiked));
  });
});

it('a shared post can be opened from a chat until the author makes the post private', async () => {
  const text = '周六六点半，城东出发，还有两个座位';
  const { postId, hide } = await newPost(text);
  const { page } = await signedInPhone();
  const post = await openPost(page, postId);
  await post.getByRole('button', { name: zh.forward }).first().tap();
  const shareSheet = page.getByTestId('share_sheet');
  await shareSheet.getByText(zh.shareToQuonFriend).tap();
  const friends = page.getByTestId('share_to_chat');
  // The first line of a friend's row is taken as the name, which finds the conversation later.
  // `split` returns at least one item, so the default value is there for the type checker.
  const [friend = ''] = (await friends.getByTestId('person').first().innerText()).split('\n');
  await friends.getByRole('button', { name: zh.send, exact: true }).first().tap();
  await page.getByTestId('confirm_dialog').getByText(zh.confirm).tap();
  await friends.getByText(zh.sent).waitFor();
  const goBackFrom = async (layer: Locator) => {
    await page.goBack();
    await layer.waitFor({ state: 'detached' });
  };
  // The order is from the top layer down. Each step back closes one layer, and the next has to
  // wait until that layer is gone.
  for (const layer of [friends, shareSheet, post]) await goBackFrom(layer);

  await page.getByTestId('tab_chat').tap();
  const conversations = page.getByTestId(/^convo_item/);
  const conversation = conversations.getByText(friend).first();
  await conversation.tap();
  const chat = page.getByTestId('chat');
  const cards = chat.getByText(text.slice(0, 5));
  await cards.last().tap();
  await expectVisible(page.getByTestId('post_image').getByText(text));

  await hide();
  // The conversation is left and opened again, so that its messages are rendered anew after the
  // post was hidden.
  for (const layer of [post, chat]) await goBackFrom(layer);
  await conversation.tap();
  await chat.getByText(zh.postGone).waitFor();
  // `count()` doesn't wait. Before the notice has appeared, zero could simply mean that the chat
  // is still empty.
  expect(await cards.count()).toBe(0);
});

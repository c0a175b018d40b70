/*
 * Covers posts and their comments, from the tile in the feed to the page of the post and its
 * comment panel. The back end prepares posts and comments, `openPost` finds the tile and opens it,
 * and the journeys then act through the locators that it returns. Those locators search again at
 * each use, so they stay valid after the page has closed and opened again. Where the screen alone
 * doesn't prove the result, the comments are read back from the back end. Two journeys depend on
 * the size of the viewport, which they change to imitate a rotation or a keyboard.
 */
import { createClient } from '@connectrpc/connect';
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Comment, PostReplyPerm } from '@/api/schema/gen/feed/v1/feed_pb';
import zh from '@/app/texts/zh.json';
import { control, gateway, newUser } from './support/backEnd';
import { choosePicture } from './support/choosePicture';
import { expectSameRowAfterRotation } from './support/expectSameRowAfterRotation';
import { expectVisible } from './support/expectVisible';
import { newPost, scrollToPost } from './support/posts';
import { signedInPhone } from './support/signIn';
import { untilStill } from './support/untilStill';

/**
 * The tab is tapped first because the tile can only be found while the feed is showing. The post
 * may be far down, so the feed is scrolled to it.
 */
async function findTile(page: Page, postId: number) {
  await page.getByTestId('tab_post').tap();
  return scrollToPost(page.getByTestId('public'), `fall_post_${postId}`);
}

/** Opens the page of a post from its tile in the feed. */
async function openPost(page: Page, postId: number) {
  const tile = await findTile(page, postId);
  const openButton = tile.getByRole('button').first();
  await openButton.tap({ position: { x: 80, y: 60 } });
  const post = page.getByTestId('post_image');
  // The bar at the bottom tells that the post's page is ready. The caller may tap the comment
  // field in it right away.
  await post.getByTestId('bottom').waitFor();
  // The pattern for `comments` asks for a digit after the underscore, so it leaves out
  // `comment_panel` and `comment_text_field`.
  return {
    tile,
    post,
    comments: post.getByTestId(/^comment_\d/),
    /** The text field of the comment panel. It exists only while the panel is open. */
    field: page.getByTestId('comment_text_field'),
    openCommentPanel: () => post.getByText(zh.commentInputHint).tap(),
  };
}

/**
 * Publishes directly through the API with the user's token, so a journey can prepare many comments
 * without a phone for their writer.
 */
const publishComment = ({ token }: { token: string }, postId: number, content: string) =>
  createClient(Comment, gateway()).publish(
    { postId, content },
    { headers: { Authorization: `Bearer ${token}` } },
  );

/** Scrolls down until a comment is on the screen. Comments far outside the viewport aren't rendered. */
async function scrollDownTo(post: Locator, text: string | RegExp) {
  const comment = post.getByText(text);
  // Each failed look scrolls 500 pixels further and returns false, which makes `expect.poll` try
  // again. The time limit of the poll ends the search if the text doesn't exist.
  const isRendered = async () => {
    if ((await comment.count()) > 0) return true;
    await post.locator('[data-scroller]').evaluate((list) => list.scrollBy(0, 500));
    return false;
  };
  await expect.poll(isRendered).toBe(true);
  // A rendered comment can still lie just outside the viewport, so it is moved into view at the
  // end.
  await comment.scrollIntoViewIfNeeded();
  return comment;
}

it('a comment can mention a user and contain a picture', async () => {
  const { postId, comments } = await newPost('第一次在雨里跑完十公里');
  const member = await newUser({ nickname: '木野' });
  await control('member', { userId: member.userId, months: 1 });
  const { page, screenshot } = await signedInPhone({}, member);
  const { post, field, openCommentPanel } = await openPost(page, postId);
  await openCommentPanel();
  await page.keyboard.type('一起吧 @');
  const picker = page.getByTestId('mention_picker');
  // The member is new and follows nobody, so the picker has no one to suggest, and the user has to
  // be searched for by name.
  await picker.getByText(zh.noFriendsToPick).waitFor();
  await picker.getByRole('textbox').fill('南风');
  await picker.getByText('南风').first().tap();
  await picker.waitFor({ state: 'detached' });
  // Typing has to wait until the picker is gone, or the text could end up in its search field.
  await page.keyboard.type('明天见');

  const panel = page.getByTestId('comment_panel');
  await panel.getByRole('button', { name: zh.image }).tap();
  await choosePicture(page, { width: 900, height: 900 });
  await page.getByTestId('crop').getByText(zh.ok).tap();
  const removePictureButton = panel.getByRole('button', { name: zh.deleteIt });
  await removePictureButton.waitFor();
  // The field isn't tapped again after the picture was chosen, so this also checks that it has got
  // the focus back.
  await page.keyboard.type('！');
  await screenshot('comment');
  await page.getByRole('button', { name: zh.send }).tap();

  await field.waitFor({ state: 'detached' });
  await post.getByRole('link', { name: '@南风' }).waitFor();
  const commentCount = post.getByTestId('bottom').getByText('1', { exact: true });
  expect(await commentCount.count()).toBe(1);
  const [comment] = await comments();
  // The text is put together from "一起吧 @", the picked name, "明天见" and "！". The space after the
  // name was not typed by the test; it comes with the mention.
  expect(comment).toMatchObject({ content: '一起吧 @南风 明天见！', author: { nickname: '木野' } });
  expect(Object.keys(comment!.mentions)).toEqual(['南风']);
  expect(comment!.image).toMatch(/^https:/);
});

it('a post that is liked in the feed can be unliked on its own page', async () => {
  const { postId } = await newPost('今天的云像一条鲸鱼');
  const { page } = await signedInPhone();
  const likeOnTile = (await findTile(page, postId)).getByRole('button', { name: zh.like });
  await likeOnTile.tap();
  const { post } = await openPost(page, postId);
  // One like button is below the post, the other one in the bottom bar.
  const pressedLikes = post.getByRole('button', { pressed: true });
  // The like was given in the feed, and both buttons on the page must already show it with a count
  // of 1.
  expect(await pressedLikes.allInnerTexts()).toEqual(['1', '1']);
  await pressedLikes.last().tap();
  // The locator matches only pressed buttons. Reaching 0 means that a tap on one button has
  // released the other as well.
  await expect.poll(() => pressedLikes.count()).toBe(0);
  await page.goBack();
  await expect.poll(() => likeOnTile.getAttribute('aria-pressed')).toBe('false');
});

it('a tap at the bottom of a short comment opens the reply field and adds no like', async () => {
  const { author, postId } = await newPost('今天的晚霞');
  await publishComment(author, postId, '好看');
  const { page } = await signedInPhone();
  const { comments, field } = await openPost(page, postId);
  const like = comments.getByRole('button', { name: zh.like });
  await expectVisible(like);
  const { x, y, height } = (await comments.getByText('好看').boundingBox())!;
  // Taps the last row of pixels that still belongs to the text. With a top of 300 and a height of
  // 20, that is 319. Just below it, the tap would miss the text.
  await page.touchscreen.tap(x + 8, y + height - 1);
  await field.waitFor();
  expect(await like.getAttribute('aria-pressed')).toBe('false');
});

it('the text of a rejected comment is kept, so that the user can send it again', async () => {
  const text = '我有一台坏了三年的';
  // The back end's comments get another name here, because `comments` is needed below for the ones
  // on the screen.
  const {
    postId,
    limitComments,
    comments: publishedComments,
  } = await newPost('有人一起修旧相机吗？'.repeat(80));
  const { page } = await signedInPhone();
  const { post, field, openCommentPanel } = await openPost(page, postId);
  await openCommentPanel();
  await page.keyboard.type(text);
  // The permission changes after the text has been typed. The app has already opened the field, so
  // the refusal comes only when the comment is sent.
  await limitComments(PostReplyPerm.FOR_SELF);
  await page.getByRole('button', { name: zh.send }).tap();
  const authorLimitsComments = '作者设置了评论权限';
  await page.getByText(authorLimitsComments).waitFor();
  expect(await field.innerText()).toBe(text);

  await limitComments(PostReplyPerm.UNLIMITED);
  await post.getByRole('button', { name: zh.back }).tap();
  await post.waitFor({ state: 'detached' });
  const { comments } = await openPost(page, postId);
  await openCommentPanel();
  // The page was closed in between, so the text must have been kept outside the comment panel.
  expect(await field.innerText()).toBe(text);
  await page.getByRole('button', { name: zh.send }).tap();
  await field.waitFor({ state: 'detached' });
  await expectVisible(comments.getByRole('button', { name: zh.like }));
  // Exactly one comment may exist, which shows that the rejected attempt left nothing behind.
  expect((await publishedComments()).map(({ content }) => content)).toEqual([text]);
});

it('the visible comment stays on the screen when the phone is rotated', async () => {
  const { author, postId } = await newPost('说点什么');
  for (let number = 1; number <= 15; number++) {
    // The rows get different heights, so a position can't be computed from the number of rows.
    // Comment 1 repeats the phrase 7 times, comment 2 14 times, and comment 3 once, because 21 %
    // 20 is 1.
    const textOfAnyLength = '今天走了很远的路，'.repeat((number * 7) % 20);
    await publishComment(author, postId, `第${number}条。${textOfAnyLength}`);
  }
  const { page } = await signedInPhone({}, author);
  const { post } = await openPost(page, postId);
  await scrollDownTo(post, '第7条');
  await expectSameRowAfterRotation(page, post.locator('[data-scroller]'), '[data-testid^="comment_"]');
});

it('a long list of comments renders only visible rows, and scrolls to a new comment', async () => {
  const { author, postId } = await newPost('接龙：一人一句');
  // The comments are published one after the other, since parallel requests could arrive in a
  // different order.
  for (let number = 1; number <= 60; number++) await publishComment(author, postId, `第${number}句`);
  const { page } = await signedInPhone();
  const { post, comments, field, openCommentPanel } = await openPost(page, postId);
  // The first comment is at the far end of the list, so reaching it takes the list through all the
  // others.
  const oldest = await scrollDownTo(post, /^第1句$/);
  expect(await comments.count()).toBeLessThan(30);

  await openCommentPanel();
  await page.keyboard.type('最后一句');
  await page.getByRole('button', { name: zh.send }).tap();
  await field.waitFor({ state: 'detached' });
  const newest = comments.filter({ hasText: '最后一句' });
  await expectVisible(newest.getByRole('button', { name: zh.like }));
  // The oldest comment is no longer rendered, so the list has really moved away from its end to
  // the new comment.
  await expect.poll(() => oldest.count()).toBe(0);
});

it('deleting a post closes its page and removes it from the feed', async () => {
  const { author, postId } = await newPost('写错了，马上删');
  const { page } = await signedInPhone({}, author);
  const { tile, post } = await openPost(page, postId);
  await post.getByRole('button', { name: zh.more }).first().tap();
  await page.getByTestId('action_sheet').getByText(zh.deletePost).tap();
  await page.getByTestId('confirm_dialog').getByRole('button').last().tap();
  await post.waitFor({ state: 'detached' });
  expect(await page.getByTestId('public').isVisible()).toBe(true);
  // The tile was located before the deletion, but the count looks at the feed as it is now.
  expect(await tile.count()).toBe(0);
});

it('the comment panel and the list of users to mention appear above the keyboard', async () => {
  const { postId } = await newPost('风很大，海很近。'.repeat(60));
  const { page } = await signedInPhone();
  const { post, openCommentPanel } = await openPost(page, postId);
  const boxOf = async (element: Locator) => (await element.boundingBox())!;
  const bottomOf = async (element: Locator) => {
    const { y, height } = await boxOf(element);
    // Positions can be fractions of a pixel, while the height of the viewport is a whole number.
    return Math.round(y + height);
  };
  const text = post.getByText('风很大').first();
  const textTopBefore = (await boxOf(text)).y;
  // A bar that is still moving would give a box that the panel can't match later.
  await untilStill(page);
  const barBox = await boxOf(post.getByTestId('bottom'));
  await openCommentPanel();
  const panel = page.getByTestId('comment_panel');
  // Without a keyboard, the panel exactly covers the bar at the bottom of the post.
  expect(await boxOf(panel)).toEqual(barBox);

  const viewportAboveKeyboard = { width: 375, height: 512 };
  // The shorter viewport stands in for the keyboard, which takes its space from the bottom of the
  // screen.
  await page.setViewportSize(viewportAboveKeyboard);
  await expect.poll(() => bottomOf(panel)).toBe(viewportAboveKeyboard.height);
  // The keyboard covers the phone's home indicator, so the panel leaves no space for it.
  expect((await boxOf(panel)).height).toBeLessThan(barBox.height - 10);
  // The text of the post must not jump when the panel and the keyboard appear.
  expect((await boxOf(text)).y).toBe(textTopBefore);
  await page.keyboard.type('@');
  // The list opens while the keyboard is up and must end at the same edge, 512 pixels from the
  // top.
  await expect.poll(() => bottomOf(page.getByTestId('mention_picker'))).toBe(viewportAboveKeyboard.height);
});

import { createClient } from '@connectrpc/connect';
import type { Locator, Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { Comment, PostReplyPerm } from '@/api/schema/gen/feed/v1/feed_pb';
import { control, gateway, newUser } from './support/backEnd';
import { expectSameRowAfterRotation } from './support/expectSameRowAfterRotation';
import { expectVisible } from './support/expectVisible';
import { newPost, scrollToPost } from './support/posts';
import { signedInPhone } from './support/signIn';

async function findCard(page: Page, postId: number) {
  await page.getByTestId('tab_post').tap();
  return scrollToPost(page.getByTestId('public'), `fall_post_${postId}`);
}

async function openPost(page: Page, postId: number) {
  const card = await findCard(page, postId);
  await card
    .getByRole('button')
    .first()
    .tap({ position: { x: 80, y: 60 } });
  const post = page.getByTestId('post_image');
  await post.getByTestId('bottom').waitFor();
  return { card, post, field: page.getByTestId('comment_text_field') };
}

/** Scrolls until a comment is on the screen. Those far below it aren't rendered. */
async function scrollDownTo(post: Locator, text: string | RegExp) {
  const comment = post.getByText(text);
  const isRendered = async () => {
    if ((await comment.count()) > 0) return true;
    await post.locator('[data-scroller]').evaluate((list) => list.scrollBy(0, 500));
    return false;
  };
  await expect.poll(isRendered).toBe(true);
  await comment.scrollIntoViewIfNeeded();
  return comment;
}

it('a comment is published with its mention and its picture', async () => {
  const { postId, comments } = await newPost('第一次在雨里跑完十公里');
  const member = await newUser({ nickname: '木野' });
  await control('member', { userId: member.userId, months: 1 });
  const { page, screenshot } = await signedInPhone({}, member);
  const { post, field } = await openPost(page, postId);
  await post.getByText('友善的评论是交流的起点').tap();
  await page.keyboard.type('一起吧 @');
  const picker = page.getByTestId('mention_picker');
  await picker.getByRole('textbox').fill('南风');
  await picker.getByText('南风').first().tap();
  await picker.waitFor({ state: 'detached' });
  await page.keyboard.type('明天见');

  await page.getByTestId('comment_panel').getByRole('button', { name: '图片' }).tap();
  const chooser = page.waitForEvent('filechooser');
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  const picture = sharp({ create: { width: 900, height: 900, channels: 3, background: '#2681ff' } });
  await (await chooser).setFiles({
    name: 'a.png',
    mimeType: 'image/png',
    buffer: await picture.png().toBuffer(),
  });
  await page.getByTestId('crop').getByText('确定').tap();
  await page.getByTestId('comment_panel').getByRole('button', { name: '删除' }).waitFor();
  await page.keyboard.type('！');
  await screenshot('comment');
  await page.getByRole('button', { name: '发送' }).tap();

  await field.waitFor({ state: 'detached' });
  await post.getByRole('link', { name: '@南风' }).waitFor();
  expect(await post.getByTestId('bottom').getByText('1', { exact: true }).count()).toBe(1);
  const [comment] = await comments();
  expect(comment).toMatchObject({ content: '一起吧 @南风 明天见！', author: { nickname: '木野' } });
  expect(Object.keys(comment!.mentions)).toEqual(['南风']);
  expect(comment!.image).toMatch(/^https:/);
});

it('a like on a card also shows on the post’s page, and removing it there removes it from the card', async () => {
  const { postId } = await newPost('今天的云像一条鲸鱼');
  const { page } = await signedInPhone();
  const like = (await findCard(page, postId)).getByRole('button', { name: '点赞' });
  await like.tap();
  const { post } = await openPost(page, postId);
  const liked = post.getByRole('button', { pressed: true });
  expect(await liked.allInnerTexts()).toEqual(['1', '1']);
  await liked.last().tap();
  await expect.poll(() => liked.count()).toBe(0);
  await page.goBack();
  await expect.poll(() => like.getAttribute('aria-pressed')).toBe('false');
});

it('a tap on the lower edge of a short comment opens the reply field and doesn’t hit the like button', async () => {
  const { author, postId } = await newPost('今天的晚霞');
  const headers = { Authorization: `Bearer ${author.token}` };
  await createClient(Comment, gateway()).publish({ postId, content: '好看' }, { headers });
  const { page } = await signedInPhone();
  const { post, field } = await openPost(page, postId);
  const comment = post.getByTestId(/^comment_\d/);
  const like = comment.getByRole('button', { name: '点赞' });
  await expectVisible(like);
  const { x, y, height } = (await comment.getByText('好看').boundingBox())!;
  await page.touchscreen.tap(x + 8, y + height - 1);
  await expect
    .poll(async () => [await field.count(), await like.getAttribute('aria-pressed')])
    .toEqual([1, 'false']);
});

it('a comment that the server refuses stays in the field, even after the page was closed', async () => {
  const { postId, limitComments, comments } = await newPost('有人一起修旧相机吗？'.repeat(80));
  const { page } = await signedInPhone();
  const { post, field } = await openPost(page, postId);
  await post.getByText('友善的评论是交流的起点').tap();
  await page.keyboard.type('我有一台坏了三年的');
  await limitComments(PostReplyPerm.FOR_SELF);
  await page.getByRole('button', { name: '发送' }).tap();
  await page.getByText('作者设置了评论权限').waitFor();
  expect(await field.innerText()).toBe('我有一台坏了三年的');

  await limitComments(PostReplyPerm.UNLIMITED);
  await post.getByRole('button', { name: '返回' }).tap();
  await post.waitFor({ state: 'detached' });
  await openPost(page, postId);
  await post.getByText('友善的评论是交流的起点').tap();
  expect(await field.innerText()).toBe('我有一台坏了三年的');
  await page.getByRole('button', { name: '发送' }).tap();
  await field.waitFor({ state: 'detached' });
  await expectVisible(post.getByTestId(/^comment_\d/).getByRole('button', { name: '点赞' }));
  expect((await comments()).map(({ content }) => content)).toEqual(['我有一台坏了三年的']);
});

it('the visible comment stays on the screen when the phone is rotated', async () => {
  const { author, postId } = await newPost('说点什么');
  const headers = { Authorization: `Bearer ${author.token}` };
  for (let number = 1; number <= 15; number++) {
    const content = `第${number}条。${'今天走了很远的路，'.repeat((number * 7) % 20)}`;
    await createClient(Comment, gateway()).publish({ postId, content }, { headers });
  }
  const { page } = await signedInPhone({}, author);
  const { post } = await openPost(page, postId);
  await scrollDownTo(post, '第7条');
  await expectSameRowAfterRotation(page, post.locator('[data-scroller]'), '[data-testid^="comment_"]');
});

it('comments far above the screen are not rendered, and the list scrolls to the user’s new comment', async () => {
  const { author, postId } = await newPost('接龙：一人一句');
  const headers = { Authorization: `Bearer ${author.token}` };
  for (let number = 1; number <= 60; number++)
    await createClient(Comment, gateway()).publish({ postId, content: `第${number}句` }, { headers });
  const { page } = await signedInPhone();
  const { post, field } = await openPost(page, postId);
  const oldest = await scrollDownTo(post, /^第1句$/);
  expect(await post.getByTestId(/^comment_\d/).count()).toBeLessThan(30);

  await post.getByText('友善的评论是交流的起点').tap();
  await page.keyboard.type('最后一句');
  await page.getByRole('button', { name: '发送' }).tap();
  await field.waitFor({ state: 'detached' });
  const newest = post.getByTestId(/^comment_\d/).filter({ hasText: '最后一句' });
  await expectVisible(newest.getByRole('button', { name: '点赞' }));
  await expect.poll(() => oldest.count()).toBe(0);
});

it('deleting a post closes its page and removes it from the feed', async () => {
  const { author, postId } = await newPost('写错了，马上删');
  const { page } = await signedInPhone({}, author);
  const { card, post } = await openPost(page, postId);
  await post.getByRole('button', { name: '更多' }).first().tap();
  await page.getByTestId('action_sheet').getByText('删除动态').tap();
  await page.getByTestId('confirm_dialog').getByRole('button').last().tap();
  await post.waitFor({ state: 'detached' });
  expect(await page.getByTestId('public').isVisible()).toBe(true);
  expect(await card.count()).toBe(0);
});

it('the comment field and the mention picker move above the keyboard, and the post behind them doesn’t move', async () => {
  const { postId } = await newPost('风很大，海很近。'.repeat(60));
  const { page } = await signedInPhone();
  const { post } = await openPost(page, postId);
  const topOfText = async () => (await post.getByText('风很大').first().boundingBox())!.y;
  const topBefore = await topOfText();
  await post.getByText('友善的评论是交流的起点').tap();
  const panel = page.getByTestId('comment_panel');
  const panelBox = async () => (await panel.boundingBox())!;
  const bottomOf = ({ y, height }: { y: number; height: number }) => Math.round(y + height);
  expect(Math.round((await panelBox()).y)).toBe(740);
  // The viewport that an open keyboard leaves.
  await page.setViewportSize({ width: 375, height: 512 });
  await expect.poll(async () => bottomOf(await panelBox())).toBe(512);
  expect((await panelBox()).height).toBeLessThan(56);
  expect(await topOfText()).toBe(topBefore);
  await page.keyboard.type('@');
  const picker = page.getByTestId('mention_picker');
  await expect.poll(async () => bottomOf((await picker.boundingBox())!)).toBe(512);
});

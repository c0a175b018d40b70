/*
 * Drives a signed-in page through two notification lists behind the chat tab: new fans and replies
 * to the user's posts. A second user causes the events on the server, through `control` or a
 * Connect client, and the page has to show them. Some checks also read the result back from the
 * server. The reply tests start from `openReplies`, which leaves the list open and returns helpers
 * bound to the same post. Updates arrive at their own pace, so most outcomes are awaited or
 * polled.
 */
import { createClient } from '@connectrpc/connect';
import { expect, it } from 'vitest';
import { Comment } from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import zh from '@/app/texts/zh.json';
import { control, fetchControlList, gateway, newUser } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';

it('the list of new fans lets the user follow fans back, and clears its unread badge', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const { page } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  // Bob follows only after the chat tab is open, so the badge has to reach a page that is already
  // running.
  await control('follow', { from: bob.userId, to: ann.userId });
  const row = page.getByTestId('convo_item_QUON_PUSH_FOLLOW');
  await row.getByTestId('unread').waitFor(longTimeout);
  await row.tap();
  const fan = page.getByTestId(`fans_${bob.userId}`);
  await fan.getByText(zh.followBack).tap();
  await fan.getByText(zh.following).waitFor();
  const headers = { Authorization: `Bearer ${bob.token}` };
  // Bob's token makes this the list of Bob's fans. It asks the server, because the changed label
  // on the page alone wouldn't prove that the follow was stored.
  const fansOfBob = () => createClient(Relation, gateway()).getFollower({ size: 20 }, { headers });
  await expect.poll(async () => (await fansOfBob()).list.map(({ userId }) => userId)).toEqual([ann.userId]);
  await page.goBack();
  await expect.poll(() => row.getByTestId('unread').count(), longTimeout).toBe(0);
});

it('the list of new fans keeps its scroll position when another fan arrives', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const fans: string[] = (await fetchControlList('people')).slice(0, 45);
  const ids = fans.map((fan) => Number.parseInt(fan, 10));
  // Following one at a time fixes the order of the list. The newest fan is on top, so 39 of the 45
  // fans stand above `ids[5]`.
  for (const id of ids) await control('follow', { from: id, to: ann.userId });
  const { page } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  await page.getByTestId('convo_item_QUON_PUSH_FOLLOW').tap(longTimeout);
  const scroller = page.getByTestId('message_fans').locator('[data-scroller]');
  const read = page.getByTestId(`fans_${ids[5]}`);
  // The row counts as 0 until the list has rendered it, so each attempt scrolls another 600
  // pixels.
  await expect
    .poll(async () => {
      await scroller.evaluate((list) => list.scrollBy(0, 600));
      return read.count();
    }, longTimeout)
    .toBe(1);
  await read.evaluate((row) => row.scrollIntoView({ block: 'center' }));
  // The position is relative to the viewport, so it changes if the list shifts under the reader.
  // Rounding ignores fractions of a pixel.
  const place = async () => Math.round((await read.boundingBox())!.y);
  const before = await place();

  const height = () => scroller.evaluate((list) => list.scrollHeight);
  const heightBefore = await height();
  await control('follow', { from: bob.userId, to: ann.userId });
  // The list must have grown before the position is compared. Otherwise the check could pass
  // simply because Bob's row hasn't arrived yet.
  await expect.poll(height, longTimeout).toBeGreaterThan(heightBefore);
  expect(await place()).toBe(before);
  await scroller.evaluate((list) => list.scrollTo(0, 0));
  await expectVisible(page.getByTestId(`fans_${bob.userId}`));
});

/** Opens a user's list of replies. The newest reply is "我去", and `comment` adds another one. */
async function openReplies() {
  // The text has 9 × 80 = 720 characters, which pushes the comments far down the post's page.
  const { author, postId, comments } = await newPost('有人周末去看海吗？'.repeat(80));
  const bob = await newUser({ nickname: '阿泽' });
  const headers = { Authorization: `Bearer ${bob.token}` };
  const comment = (content: string) =>
    createClient(Comment, gateway()).publish({ postId, content }, { headers });
  await comment('我去');
  const { page } = await signedInPhone({}, author);
  await page.getByTestId('tab_chat').tap();
  await page.getByTestId('convo_item_QUON_PUSH_REPLY').tap(longTimeout);
  // The text filter keeps the locator on this one reply when `comment` adds others to the same
  // post.
  const reply = page.getByTestId(new RegExp(`^reply_${postId}_`)).filter({ hasText: '我去' });
  await reply.waitFor();
  return { page, reply, comment, comments };
}

it('the user can answer a reply directly from the list of replies', async () => {
  const { page, reply, comments } = await openReplies();
  await reply.getByText(zh.reply, { exact: true }).tap();
  await page.getByTestId('fast_reply').getByRole('textbox').fill('几点出发');
  await page.getByTestId('fast_reply').getByText(zh.done).tap();
  // Finds Bob's comment among the post's current comments and returns the answers below it.
  const answers = async () => (await comments()).find(({ content }) => content === '我去')?.subList;
  await expect.poll(async () => (await answers())?.map(({ content }) => content)).toEqual(['几点出发']);
});

it('tapping a message banner asks for confirmation before an unsent reply is discarded', async () => {
  const { page, reply, comment } = await openReplies();
  await reply.getByText(zh.reply, { exact: true }).tap();
  const field = page.getByTestId('fast_reply').getByRole('textbox');
  await field.fill('几点出发');
  const banner = page.locator('[data-testid=message_banner][data-leaving=false]');
  // Each attempt publishes a new comment, because `isVisible` doesn't wait and an earlier banner
  // may already have gone.
  const showsBanner = () => comment('带上帐篷').then(() => banner.isVisible());
  await expect.poll(showsBanner, { ...longTimeout, interval: 1000 }).toBe(true);
  await banner.tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: zh.cancel }).tap();
  expect(await field.textContent()).toBe('几点出发');
});

it('a reply that the user has discarded doesn’t return when the reply page is opened again', async () => {
  const { page, reply } = await openReplies();
  const replyButton = reply.getByText(zh.reply, { exact: true });
  await replyButton.tap();
  const field = page.getByTestId('fast_reply').getByRole('textbox');
  await field.fill('几点出发');
  await page.goBack();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: zh.leave }).tap();
  // The old field must be gone first, or the later wait could be satisfied by it instead of the
  // reopened one.
  await field.waitFor({ state: 'detached' });
  await replyButton.tap();
  await field.waitFor();
  expect(await field.inputValue()).toBe('');
});

it('tapping a reply in the list of replies opens the post at that reply', async () => {
  const { page, reply } = await openReplies();
  await reply.getByRole('button', { name: '阿泽' }).tap();
  const comment = page
    .getByTestId('post_image')
    .getByTestId(/^comment_\d/)
    .filter({ hasText: '我去' });
  await expectVisible(comment.getByRole('button', { name: zh.like }).first());
});

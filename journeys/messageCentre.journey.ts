/*
 * Exercises the message area of the app in a signed-in page: the search, the lists of new fans and
 * replies, and the form for a WeChat name. Other users act through `control`, `say` or a Connect
 * client, and the page must reflect it. The `open…` helpers bring the page to a starting point and
 * return locators. Playwright resolves these anew at each use, so they still work after the page
 * has rendered again. Labels are matched as literal Chinese texts and must equal what the page
 * shows.
 */
import { createClient } from '@connectrpc/connect';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Comment } from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { control, fetchControlList, gateway, injectFault, newUser } from './support/backEnd';
import { say } from './support/chatMessages';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { openChat } from './support/openChat';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';

/**
 * The chat tab must already be open, because the search is reached through a text on that page.
 * `found` is looked up in the whole page, not within `search`.
 */
async function openSearch(page: Page) {
  await page.getByText('搜索', { exact: true }).tap();
  const search = page.getByTestId('message_search');
  return { search, field: search.getByRole('textbox'), found: page.getByTestId('found_chat') };
}

/** Opens the search of a user who has received "山路在湖的北边", and then "第1句" to "第70句", from 阿泽. */
async function openSearchInLongChat() {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const { page, screenshot } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  // The indexes 0 to 69 become "第1句" to "第70句". With the sentence about the lake in front, that
  // makes 71 messages, and the one to be found is the oldest.
  const texts = ['山路在湖的北边', ...Array.from({ length: 70 }, (_, index) => `第${index + 1}句`)];
  // Each message is sent after the previous one has been accepted. Parallel sending could change
  // the order, and then "第70句" might not be the last message.
  for (const text of texts) await say(bob, ann, text);
  // The conversation's row shows its latest message, so this waits until the phone has caught up
  // before the search starts.
  await page.getByTestId(`convo_item_quon-${bob.userId}`).getByText('第70句').waitFor(longTimeout);
  return { page, screenshot, ...(await openSearch(page)) };
}

it('tapping a search result opens the chat at the found message, even in a long chat', async () => {
  const { page, field, found, screenshot } = await openSearchInLongChat();
  // The keyword comes from the middle of the sentence, so a search that matches only the beginning
  // of a message would fail here.
  await field.fill('湖的');
  await found.getByText('湖的').waitFor();
  expect(await found.innerText()).toContain('阿泽');
  await screenshot('search');
  await found.getByText('湖的').tap();
  // 70 newer messages follow this one, so showing only the end of the chat wouldn't be enough.
  await expectVisible(page.getByRole('log').getByText('山路在湖的北边'));
});

it('opening an old message from the search doesn’t mark newer messages as read', async () => {
  const { page, field, found } = await openSearchInLongChat();
  await field.fill('第59句');
  await found.getByText('第59句').tap();
  // Messages 60 to 70 are newer than the found one. The button for missed messages exists only if
  // opening the chat at message 59 has left them unread. Tapping it leads to the newest message,
  // after which the button must go away.
  await page.getByTestId('missed_messages').tap();
  await expectVisible(page.getByRole('log').getByText('第70句'));
  await page.getByTestId('missed_messages').waitFor({ state: 'detached' });
});

it('pressing Enter in the search field closes the keyboard', async () => {
  const { page } = await signedInPhone({}, await newUser());
  await page.getByTestId('tab_chat').tap();
  const { field } = await openSearch(page);
  await field.fill('湖的');
  await field.press('Enter');
  // The keyboard of a phone belongs to the focused field, so the loss of focus stands for a closed
  // keyboard.
  expect(await field.evaluate((element) => element === document.activeElement)).toBe(false);
});

it('the message search finds groups by name', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  // The returned `id` identifies the group, and the next call uses it as the recipient in place of
  // a user's ID.
  const { id } = await control('group', { name: '周三夜跑', members: [ann.userId, bob.userId] });
  await control('say', { from: bob.userId, to: id, text: '八点老地方' });
  const { page } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  // The search covers only what is stored on the phone, so the group must have arrived there
  // first.
  await page.getByTestId('conversations').getByText('周三夜跑').waitFor(longTimeout);
  const { field, found } = await openSearch(page);
  await field.fill('夜跑');
  await found.getByText('周三夜跑').tap();
  await page.getByRole('log').getByText('八点老地方').waitFor();
});

it('the message search explains why nothing was found', async () => {
  const { page, screenshot } = await signedInPhone({}, await newUser());
  await page.getByTestId('tab_chat').tap();
  const { search, field } = await openSearch(page);
  await field.fill('没有人说过这句话');
  // A new user has no messages at all, so the keyword can't match. The page must then say that
  // only the chats on this phone are searched.
  await search.getByText('只搜索本机上的聊天记录').waitFor();
  await screenshot('search-nothing');
});

it('the list of new fans lets the user follow fans back, and clears its unread badge', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const { page } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  // The follow comes after the chat tab has been opened, so the row has to get its badge without a
  // reload.
  await control('follow', { from: bob.userId, to: ann.userId });
  const row = page.getByTestId('convo_item_QUON_PUSH_FOLLOW');
  await row.getByTestId('unread').waitFor(longTimeout);
  await row.tap();
  const fan = page.getByTestId(`fans_${bob.userId}`);
  await fan.getByText('回关').tap();
  await fan.getByText('已关注').waitFor();
  const headers = { Authorization: `Bearer ${bob.token}` };
  const fansOfBob = () => createClient(Relation, gateway()).getFollower({ size: 20 }, { headers });
  // Bob is a new user, so Ann must be his only fan. Polling allows for a label that changes before
  // the server has stored the follow.
  await expect.poll(async () => (await fansOfBob()).list.map(({ userId }) => userId)).toEqual([ann.userId]);
  await page.goBack();
  await expect.poll(() => row.getByTestId('unread').count(), longTimeout).toBe(0);
});

it('the list of new fans keeps its scroll position when another fan arrives', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const fans: string[] = (await fetchControlList('people')).slice(0, 45);
  // The control server lists people as strings, while `control` and the test IDs use the numeric
  // form.
  const ids = fans.map((fan) => Number.parseInt(fan, 10));
  for (const id of ids) await control('follow', { from: id, to: ann.userId });
  const { page } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  await page.getByTestId('convo_item_QUON_PUSH_FOLLOW').tap(longTimeout);
  const scroller = page.getByTestId('message_fans').locator('[data-scroller]');
  // The sixth of 45 followers is far from the top, since later followers are listed above it. A
  // new row on top would therefore move it if the list didn't compensate.
  const read = page.getByTestId(`fans_${ids[5]}`);
  await expect
    .poll(async () => {
      // Scrolling in steps makes the list load and render more rows. Before that, `count` is 0 for
      // a row that isn't in the page.
      await scroller.evaluate((list) => list.scrollBy(0, 600));
      return read.count();
    }, longTimeout)
    .toBe(1);
  await read.evaluate((row) => row.scrollIntoView({ block: 'center' }));
  const place = async () => Math.round((await read.boundingBox())!.y);
  const before = await place();

  const height = () => scroller.evaluate((list) => list.scrollHeight);
  const heightBefore = await height();
  await control('follow', { from: bob.userId, to: ann.userId });
  // Proves that Bob's row has been added. Only then does an unchanged position mean anything.
  await expect.poll(height, longTimeout).toBeGreaterThan(heightBefore);
  expect(await place()).toBe(before);
  await scroller.evaluate((list) => list.scrollTo(0, 0));
  await expectVisible(page.getByTestId(`fans_${bob.userId}`));
});

/** Opens a user's list of replies. The newest reply is "我去", and `comment` adds another one. */
async function openReplies() {
  // Nine characters repeated 80 times make a post of 720 characters, so its comments start well
  // below its beginning.
  const { author, postId, comments } = await newPost('有人周末去看海吗？'.repeat(80));
  const bob = await newUser({ nickname: '阿泽' });
  const headers = { Authorization: `Bearer ${bob.token}` };
  const comment = (content: string) =>
    createClient(Comment, gateway()).publish({ postId, content }, { headers });
  await comment('我去');
  const { page } = await signedInPhone({}, author);
  await page.getByTestId('tab_chat').tap();
  await page.getByTestId('convo_item_QUON_PUSH_REPLY').tap(longTimeout);
  // The test IDs begin with the post's ID, and the text singles out the first comment even after
  // further ones arrive.
  const reply = page.getByTestId(new RegExp(`^reply_${postId}_`)).filter({ hasText: '我去' });
  await reply.waitFor();
  return { page, reply, comment, comments };
}

it('the user can answer a reply directly from the list of replies', async () => {
  const { page, reply, comments } = await openReplies();
  // Without `exact`, other texts that merely contain "回复" would match too.
  await reply.getByText('回复', { exact: true }).tap();
  await page.getByTestId('fast_reply').getByRole('textbox').fill('几点出发');
  await page.getByTestId('fast_reply').getByText('完成').tap();
  // The answer must be stored below Bob's comment, not beside it. The result is undefined as long
  // as that comment isn't found.
  const answers = async () => (await comments()).find(({ content }) => content === '我去')?.subList;
  await expect.poll(async () => (await answers())?.map(({ content }) => content)).toEqual(['几点出发']);
});

it('tapping a message banner asks for confirmation before an unsent reply is discarded', async () => {
  const { page, reply, comment } = await openReplies();
  await reply.getByText('回复', { exact: true }).tap();
  const field = page.getByTestId('fast_reply').getByRole('textbox');
  await field.fill('几点出发');
  // The attribute excludes a banner that is on its way out, which could vanish before the tap.
  const banner = page.locator('[data-testid=message_banner][data-leaving=false]');
  const showsBanner = () => comment('带上帐篷').then(() => banner.isVisible());
  // Every attempt sends a comment, so the interval of 1000 ms limits how many are published while
  // the test waits for a banner.
  await expect.poll(showsBanner, { ...longTimeout, interval: 1000 }).toBe(true);
  await banner.tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: '取消' }).tap();
  expect(await field.textContent()).toBe('几点出发');
});

it('tapping a reply in the list of replies opens the post at that reply', async () => {
  const { page, reply } = await openReplies();
  await reply.getByRole('button', { name: '阿泽' }).tap();
  const comment = page
    .getByTestId('post_image')
    .getByTestId(/^comment_\d/)
    .filter({ hasText: '我去' });
  await expectVisible(comment.getByRole('button', { name: '点赞' }).first());
});

/** Opens a chat and the form for the user's WeChat name, which the user has never entered. */
async function openContactForm() {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  const { page } = await signedInPhone({}, ann);
  await openChat(page, bob);
  // More than one button can have this name, and the chat was opened last, so the last match is
  // taken.
  await page.getByRole('button', { name: '更多' }).last().tap();
  await page.getByText('个人名片').tap();
  const wechat = page.getByTestId('contact_wechat');
  await wechat.getByText('添加').tap();
  const form = page.getByTestId('edit_contact');
  return { ann, page, wechat, form, field: form.getByRole('textbox') };
}

it('the contact form stays open with its text if the server rejects the contact details', async () => {
  const { ann, page, form, field } = await openContactForm();
  await field.fill('xiaoman_99');
  // The fault is set up for Ann once the form is filled, just before it is sent. Its message is
  // what the page must show.
  await injectFault(ann, '/user.v1.User/UpdateUserContact', { code: 9, message: '含有违规内容' });
  await form.getByText('添加').tap();
  await page.getByText('含有违规内容').waitFor();
  // The error has already appeared, so this reads the field after the failed request rather than
  // during it.
  expect(await field.inputValue()).toBe('xiaoman_99');
});

it('the contact form enforces its length limit, even while the keyboard is composing a word', async () => {
  const { page, wechat, form, field } = await openContactForm();
  await field.fill('xiaoman_99');
  // The keyboard is still composing the last word when the user taps Enter.
  await field.press('End');
  // Playwright's keyboard has no call that leaves a composition unfinished, so this uses the
  // DevTools protocol, which needs a Chromium browser.
  const keyboard = await page.context().newCDPSession(page);
  // The word has 14 characters, and both ends of the selection at 14 put the cursor behind it.
  const word = { text: '_and_many_more', selectionStart: 14, selectionEnd: 14 };
  await keyboard.send('Input.imeSetComposition', word);
  await page.keyboard.press('Enter');
  await form.waitFor({ state: 'detached' });
  await wechat.getByText('发送').tap();
  // The 10 typed and 14 composed characters make 24, of which the first 20 are kept. `exact`
  // matters, because the uncut name contains the shortened one and would match as well.
  await expectVisible(page.getByRole('log').getByText('xiaoman_99_and_many_', { exact: true }));
});

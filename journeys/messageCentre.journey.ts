import { createClient } from '@connectrpc/connect';
import { expect, it } from 'vitest';
import { Comment } from '@/api/schema/gen/feed/v1/feed_pb';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import { control, fetchControlList, gateway, injectFault, newUser } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';

it('a search result opens the chat at the old message, and leaves newer ones unread', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const say = (text: string) => control('say', { from: bob.userId, to: ann.userId, text });
  const { page, screenshot } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  await say('山路在湖的北边');
  for (let number = 1; number <= 70; number++) await say(`第${number}句`);
  await page.getByTestId(`convo_item_quon-${bob.userId}`).getByText('第70句').waitFor(longTimeout);
  await page.getByText('搜索', { exact: true }).tap();
  const field = page.getByTestId('message_search').getByRole('textbox');
  await field.fill('湖的');
  await field.press('Enter');
  // The field loses the focus, because the on-screen keyboard would cover the results.
  expect(await field.evaluate((element) => element === document.activeElement)).toBe(false);
  const found = page.getByTestId('found_chat');
  await found.getByText('湖的').waitFor();
  expect(await found.innerText()).toContain('阿泽');
  await screenshot('search');

  // Newer messages count as unread even if they are directly below the visible ones.
  await field.fill('第59句');
  await found.getByText('第59句').tap();
  await page.getByTestId('missed_messages').tap();
  await expectVisible(page.getByRole('log').getByText('第70句'));
  await page.getByTestId('missed_messages').waitFor({ state: 'detached' });
  await page.goBack();
  await field.fill('湖的');
  await found.getByText('湖的').tap();
  await expectVisible(page.getByRole('log').getByText('山路在湖的北边'));
});

it('the message search finds groups by name, and explains an empty result', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  const { id } = await control('group', { name: '周三夜跑', members: [ann.userId, bob.userId] });
  await control('say', { from: bob.userId, to: id, text: '八点老地方' });
  const { page, screenshot } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  await page.getByTestId('conversations').getByText('周三夜跑').waitFor(longTimeout);
  await page.getByText('搜索', { exact: true }).tap();
  const search = page.getByTestId('message_search');
  await search.getByRole('textbox').fill('没有人说过这句话');
  await search.getByText('只搜索本机上的聊天记录').waitFor();
  await screenshot('search-nothing');
  await search.getByRole('textbox').fill('夜跑');
  await search.getByTestId('found_chat').getByText('周三夜跑').tap();
  await page.getByRole('log').getByText('八点老地方').waitFor();
});

it('the user can follow a new fan back, and the notice is then read', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const { page } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  await control('follow', { from: bob.userId, to: ann.userId });
  const row = page.getByTestId('convo_item_QUON_PUSH_FOLLOW');
  await row.getByTestId('unread').waitFor(longTimeout);
  await row.tap();
  const fan = page.getByTestId(`fans_${bob.userId}`);
  await fan.getByText('回关').tap();
  await fan.getByText('已关注').waitFor();
  const headers = { Authorization: `Bearer ${bob.token}` };
  const fansOfBob = () => createClient(Relation, gateway()).getFollower({ size: 20 }, { headers });
  await expect.poll(async () => (await fansOfBob()).list.map(({ userId }) => userId)).toEqual([ann.userId]);
  await page.goBack();
  await expect.poll(() => row.getByTestId('unread').count(), longTimeout).toBe(0);
});

it('a list of notices keeps its scroll position when new ones arrive', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const fans: string[] = (await fetchControlList('people')).slice(0, 45);
  const ids = fans.map((fan) => Number.parseInt(fan, 10));
  for (const id of ids) await control('follow', { from: id, to: ann.userId });
  const { page } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  await page.getByTestId('convo_item_QUON_PUSH_FOLLOW').tap(longTimeout);
  const scroller = page.getByTestId('message_fans').locator('[data-scroller]');
  const read = page.getByTestId(`fans_${ids[5]}`);
  await expect
    .poll(async () => {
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
  await expect.poll(height, longTimeout).toBeGreaterThan(heightBefore);
  expect(await place()).toBe(before);
  await scroller.evaluate((list) => list.scrollTo(0, 0));
  await expectVisible(page.getByTestId(`fans_${bob.userId}`));
});

it('a reply can be answered in the list of notices, and opens its post', async () => {
  const { author, postId, comments } = await newPost('有人周末去看海吗？'.repeat(80));
  const bob = await newUser({ nickname: '阿泽' });
  const headers = { Authorization: `Bearer ${bob.token}` };
  const say = (content: string) => createClient(Comment, gateway()).publish({ postId, content }, { headers });
  await say('我去');
  const { page } = await signedInPhone({}, author);
  await page.getByTestId('tab_chat').tap();
  await page.getByTestId('convo_item_QUON_PUSH_REPLY').tap(longTimeout);
  const reply = page.getByTestId(new RegExp(`^reply_${postId}_`)).filter({ hasText: '我去' });
  await reply.getByText('回复', { exact: true }).tap();
  await page.getByTestId('fast_reply').getByRole('textbox').fill('几点出发');

  // A tap on a banner asks before it discards the unsent reply.
  const banner = page.locator('[data-testid=message_banner][data-leaving=false]');
  const showsBanner = () => say('带上帐篷').then(() => banner.isVisible());
  await expect.poll(showsBanner, { ...longTimeout, interval: 1000 }).toBe(true);
  await banner.tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: '取消' }).tap();
  await page.getByTestId('fast_reply').getByText('完成').tap();
  await reply.waitFor();
  const answers = async () => (await comments()).find(({ content }) => content === '我去')?.subList;
  await expect.poll(async () => (await answers())?.map(({ content }) => content)).toEqual(['几点出发']);
  await reply.getByRole('button', { name: '阿泽' }).tap();
  const comment = page
    .getByTestId('post_image')
    .getByTestId(/^comment_\d/)
    .filter({ hasText: '我去' });
  await expectVisible(comment.getByRole('button', { name: '点赞' }).first());
});

it('contact details stay in the form if they are refused, and can be sent once saved', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const { page } = await signedInPhone({}, ann);
  await page.getByTestId('tab_chat').tap();
  await control('say', { from: bob.userId, to: ann.userId, text: '怎么找你？' });
  await page.getByTestId(`convo_item_quon-${bob.userId}`).tap(longTimeout);
  await page.getByRole('button', { name: '更多' }).last().tap();
  await page.getByText('个人名片').tap();
  const wechat = page.getByTestId('contact_wechat');
  await wechat.getByText('添加').tap();
  const box = page.getByTestId('edit_contact');
  await box.getByRole('textbox').fill('xiaoman_99');
  await injectFault(ann, '/user.v1.User/UpdateUserContact', { code: 9, message: '含有违规内容' });
  await box.getByText('添加').tap();
  await page.getByText('含有违规内容').waitFor();
  expect(await box.getByRole('textbox').inputValue()).toBe('xiaoman_99');

  // The keyboard is still composing a word that exceeds the maximum length.
  await box.getByRole('textbox').press('End');
  const keyboard = await page.context().newCDPSession(page);
  const word = { text: '_and_many_more', selectionStart: 14, selectionEnd: 14 };
  await keyboard.send('Input.imeSetComposition', word);
  await page.keyboard.press('Enter');
  await box.waitFor({ state: 'detached' });
  await wechat.getByText('发送').tap();
  await expectVisible(page.getByRole('log').getByText('xiaoman_99_and_many_', { exact: true }));
});

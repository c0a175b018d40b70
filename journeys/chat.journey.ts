import { createClient } from '@connectrpc/connect';
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Blacklist, Setting } from '@/api/schema/gen/sns/v1/sns_pb';
import { control, gateway, newUser } from './support/backEnd';
import { drag } from './support/drag';
import { expectSameRowAfterRotation } from './support/expectSameRowAfterRotation';
import { expectVisible } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { openChat } from './support/openChat';
import { openSharedChat } from './support/openSharedChat';
import { signedInPhone } from './support/signIn';

type Person = Awaited<ReturnType<typeof newUser>>;

const SCREEN_HEIGHT = 812;

const say = (from: Person, to: Person, text: string) =>
  control('say', { from: from.userId, to: to.userId, text });

/**
 * Types and sends a text like a phone's keyboard, which is still composing the text when the user taps Enter.
 */
async function send(page: Page, text: string) {
  await page.getByTestId('chat_text').last().tap();
  const keyboard = await page.context().newCDPSession(page);
  const caret = { selectionStart: text.length, selectionEnd: text.length };
  await keyboard.send('Input.imeSetComposition', { text, ...caret });
  await page.keyboard.press('Enter');
}

/** The first line of each message, oldest first. */
async function textsOf(page: Page) {
  const messages = await page.getByRole('log').last().locator('article').allInnerTexts();
  return messages.map((text) => text.split('\n')[0]);
}

/** Opens the menu of a message and taps one of its items. */
async function chooseFromMenu(page: Page, text: string, item: string) {
  await page.getByRole('log').getByText(text, { exact: true }).last().evaluate(longPress);
  await page.getByRole('menuitem', { name: item }).tap();
}

/** Waits until an element has stopped moving. */
const untilStill = (element: Locator) => element.tap({ trial: true });

/**
 * Does what a phone does on a long press: selects the text and sends a `contextmenu` event. Runs in the page.
 */
function longPress(text: Element) {
  getSelection()!.selectAllChildren(text);
  const options = { pointerType: 'touch', bubbles: true, cancelable: true };
  text.dispatchEvent(new PointerEvent('contextmenu', options));
}

it('a sent message appears on the other phone, and shows when it was read', async () => {
  const { bensPhone, annsList, bensList } = await openSharedChat();
  await send(bensPhone.page, '在的，怎么了？');
  await annsList.getByText('在的，怎么了？').waitFor();
  await bensList.getByText('已读').waitFor();
});

it('a reply shows the quoted message on the other phone', async () => {
  const { annsPhone, bensPhone, annsList, bensList } = await openSharedChat();
  await send(bensPhone.page, '在的，怎么了？');
  await annsList.getByText('在的，怎么了？').waitFor();
  await chooseFromMenu(annsPhone.page, '在的，怎么了？', '引用');
  await send(annsPhone.page, '没事，问候一下');
  const answer = bensList.locator('article').filter({ hasText: '没事，问候一下' });
  await answer.getByText('本: 在的，怎么了？').waitFor();
});

it('a recalled message disappears from the other phone, even while its menu is open there', async () => {
  const { annsPhone, bensPhone, annsList, bensList } = await openSharedChat();
  await send(annsPhone.page, '发错了');
  const mistake = bensList.getByText('发错了');
  await annsList.getByText('已读').waitFor();

  // A long press on the edge of the bubble opens its menu, and not the profile of the avatar next to it.
  await untilStill(mistake);
  const { x, y, height } = (await mistake.boundingBox())!;
  const edge = [x + 1, y + height / 2] as const;
  const bensMenu = bensPhone.page.getByTestId('bubble_menu');
  await drag(bensPhone.page, edge, edge, { steps: 1, holdUntil: () => bensMenu.waitFor() });

  await chooseFromMenu(annsPhone.page, '发错了', '撤回');
  await annsList.getByText('你撤回了一条消息').waitFor();
  await bensList.getByText('对方撤回了一条消息').waitFor();
  await bensMenu.waitFor({ state: 'detached' });
  expect(await mistake.count()).toBe(0);
  await bensPhone.screenshot('chat');
});

it('the menu of a message can delete the message', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page } = await signedInPhone({}, ann);
  const list = await openChat(page, ben);
  for (const text of ['在吗', '晚安']) await send(page, text);
  await list.getByText('未读').waitFor();
  await chooseFromMenu(page, '晚安', '删除');
  await list.getByText('晚安').waitFor({ state: 'detached' });
  expect(await textsOf(page)).toEqual(['在吗']);
});

it('a chat sends all texts that are typed and sent in quick succession', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({}, ann);
  await openChat(phone.page, ben);
  const words = ['一', '二', '三', '四', '五', '六'];
  for (const word of words) await send(phone.page, word);
  await expect.poll(() => textsOf(phone.page), longTimeout).toEqual(words);
});

it('a long message stays in view when the user expands and collapses it', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  await say(ben, ann, Array.from({ length: 90 }, (_, line) => `${line}`).join('\n'));
  const phone = await signedInPhone({}, ann);
  const list = await openChat(phone.page, ben);
  const message = list.locator('article').first();
  const top = async () => Math.round((await message.boundingBox())!.y);
  const toggle = async (name: string, next: string) => {
    await message.getByRole('button', { name }).tap();
    await message.getByRole('button', { name: next }).waitFor();
    await message.evaluate((row) =>
      Promise.all(row.getAnimations({ subtree: true }).map(({ finished }) => finished)),
    );
  };
  const before = await top();
  await toggle('展开', '收起');
  expect(Math.abs((await top()) - before)).toBeLessThan(2);
  for (const text of ['好', '嗯']) await say(ben, ann, `${text}\n`.repeat(19) + text);
  await phone.page.getByTestId('missed_messages').getByText('2').waitFor();
  await toggle('收起', '展开');
  expect(await top()).toBeGreaterThan(0);
});

it('the message button on a profile returns to the open chat with its unsent text', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  await control('say', { from: ben.userId, to: ann.userId, text: '在吗' });
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  const list = await openChat(page, ben);
  await page.getByTestId('chat_text').tap();
  await page.keyboard.type('在的，我');
  await list.getByRole('button', { name: '头像' }).tap();
  await page.getByTestId('user_home').getByText('私信').tap();
  await page.getByTestId('user_home').waitFor({ state: 'detached' });
  await expectVisible(page.getByText('在的，我'));
  expect(await page.getByTestId('chat').count()).toBe(1);
});

it('a refused message shows the reason, even after a restart', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  const headers = { Authorization: `Bearer ${ben.token}` };
  const settings = createClient(Setting, gateway());
  await settings.updateUserPrivacySetting({ onlyOneMsgFromStranger: true }, { headers });
  const phone = await signedInPhone({}, ann);
  const list = await openChat(phone.page, ben);
  await send(phone.page, '你好');
  await list.getByText('未读').waitFor();
  await send(phone.page, '在吗');
  await list.getByText('对方回关前，你只能发送1条消息').waitFor();

  await createClient(Blacklist, gateway()).add({ sourceId: ann.userId }, { headers });
  await send(phone.page, '再见');
  await list.getByText('由于对方的隐私设置，消息已被拒收').waitFor();
  await phone.restart();
  await openChat(phone.page, ben);
  await list.getByText('由于对方的隐私设置，消息已被拒收').waitFor();
  expect(await textsOf(phone.page)).toEqual(['你好', '在吗', '再见']);
});

it('a request for a verification code shows a scam warning with a report button', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  await say(ben, ann, '把短信验证码发给我');
  const { page } = await signedInPhone({}, ann);
  await openChat(page, ben);
  await page.getByTestId('scam_warning').getByRole('button', { name: '举报' }).tap();
  await page.getByText('请选择举报原因').waitFor();
});

it('a message from support about verification codes shows no scam warning', async () => {
  const { page } = await signedInPhone({}, await newUser());
  await page.getByRole('button', { name: '我的', exact: true }).tap();
  await page.getByTestId('main').getByRole('button', { name: '更多' }).tap();
  await page.getByText('在线客服').tap();
  await send(page, '忘记密码了');
  await page.getByRole('log').getByText('短信验证码').waitFor();
  expect(await page.getByTestId('scam_warning').count()).toBe(0);
});

it('the members of a group receive all messages of the others', async () => {
  const people = await Promise.all(['安', '本', '陈'].map((nickname) => newUser({ nickname })));
  const members = people.map(({ userId }) => userId);
  const { id } = await control('group', { name: '周三夜跑', members });
  await control('say', { from: members[2], to: id, text: '八点老地方' });
  const phones = await Promise.all(people.slice(0, 2).map((person) => signedInPhone({}, person)));
  const lists = await Promise.all(
    phones.map(async ({ page }) => {
      await page.getByTestId('tab_chat').tap();
      await page.getByTestId('conversations').getByText('周三夜跑').tap();
      const list = page.getByRole('log');
      await list.getByText('八点老地方').waitFor();
      return list;
    }),
  );
  for (const [index, { page }] of phones.entries()) {
    await page.getByTestId('chat_text').tap();
    await page.keyboard.type(`我来 ${index}`);
    await page.keyboard.press('Enter');
  }
  for (const list of lists) for (const index of [0, 1]) await list.getByText(`我来 ${index}`).waitFor();
});

it('a message that is written offline is sent when the network returns', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  await say(ben, ann, '到了吗？');
  const phone = await signedInPhone({}, ann);
  const { page, errors } = phone;
  const list = await openChat(page, ben);
  await list.getByText('到了吗？').waitFor();

  await page.context().setOffline(true);
  await page.goBack();
  await openChat(page, ben);
  await list.getByText('到了吗？').waitFor();
  await send(page, '还在路上');
  await list.getByText('还在路上').waitFor();
  const sendingMark = list.getByRole('status');
  await sendingMark.waitFor();
  await list.getByText('还在路上').evaluate(longPress);
  const menuItems = page.getByRole('menuitem');
  await menuItems.first().waitFor();

  await page.context().setOffline(false);
  await list.getByText('未读').waitFor(longTimeout);
  errors.length = 0;
  // The open menu has kept its items, although the message can now be quoted and recalled.
  expect(await menuItems.allInnerTexts()).toEqual(['复制', '删除']);
  expect(await textsOf(page)).toEqual(['到了吗？', '还在路上']);
});

it('an unsent message that is deleted offline never arrives', async () => {
  const [ann, ben] = await Promise.all([newUser({ nickname: '安' }), newUser({ nickname: '本' })]);
  const phone = await signedInPhone({}, ann);
  const { page, errors } = phone;
  const list = await openChat(page, ben);
  await page.context().setOffline(true);
  for (const text of ['写错了', '周六见']) await send(page, text);
  const sendingMarks = list.getByRole('status');
  await sendingMarks.nth(1).waitFor();
  await chooseFromMenu(page, '写错了', '删除');
  await list.getByText('写错了').waitFor({ state: 'detached' });
  await page.context().setOffline(false);
  await list.getByText('未读').waitFor(longTimeout);
  errors.length = 0;

  const bensPhone = await signedInPhone({}, ben);
  const bensList = await openChat(bensPhone.page, ann);
  await bensList.getByText('周六见').waitFor();
  expect(await textsOf(bensPhone.page)).toEqual(['周六见']);
});

it.each([
  ['request', { reachesServer: false }],
  ['response', { reachesServer: true }],
])('a message arrives once if its %s is lost and the app restarts', async (_, { reachesServer }) => {
  const [ann, ben] = await Promise.all([newUser({ nickname: '安' }), newUser({ nickname: '本' })]);
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  let isBroken = false;
  await page.routeWebSocket('**/tcp?*', (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((data) => {
      if (!isBroken || reachesServer) server.send(data);
    });
    server.onMessage((data) => {
      if (!isBroken) socket.send(data);
    });
  });
  await phone.restart();
  const list = await openChat(page, ben);
  await send(page, '第一条');
  await list.getByText('未读').waitFor();

  isBroken = true;
  await send(page, '第二条');
  await list.getByText('第二条').waitFor();
  await page.waitForTimeout(500);
  isBroken = false;
  await phone.restart();
  await openChat(page, ben);
  await list.getByText('未读').waitFor(longTimeout);
  const bensPhone = await signedInPhone({}, ben);
  const bensList = await openChat(bensPhone.page, ann);
  await bensList.getByText('第二条').waitFor();
  expect(await textsOf(bensPhone.page)).toEqual(['第一条', '第二条']);
  expect(await textsOf(page)).toEqual(['第一条', '第二条']);
});

/** Opens a chat with 300 messages, of which the first is "你好", and scrolls to that one. */
async function openLongChatAtStart() {
  const [ann, ben] = await Promise.all([newUser(), newUser({ nickname: '本' })]);
  const { message } = await say(ben, ann, '你好');
  await control('more-messages', { from: ben.userId, to: ann.userId, count: 300 });
  const { page } = await signedInPhone({}, ann);
  const list = await openChat(page, ben);
  await list.locator('article').first().waitFor();
  const oldest = page.getByTestId(`message_bubble_${message.clientMsgNo}`);
  const scrollToStart = () =>
    expect
      .poll(async () => {
        await list.evaluate((element) => element.scrollTo(0, -element.scrollHeight));
        return oldest.count();
      }, longTimeout)
      .toBe(1);
  await scrollToStart();
  return { ann, ben, page, list, oldest };
}

/** Not a number while the row isn't rendered. */
const topOf = async (row: Locator) => ((await row.count()) ? (await row.boundingBox())!.y : Number.NaN);

it('a long chat keeps its scroll position when a message arrives', async () => {
  const { ann, ben, page, oldest } = await openLongChatAtStart();
  const top = await topOf(oldest);
  await say(ben, ann, '还在吗？');
  await page.getByTestId('missed_messages').waitFor();
  // Allows rounding errors. If the new message had moved this one, the difference would be greater.
  expect(await topOf(oldest)).toBeCloseTo(top, -1);
});

it('a long chat shows the same messages after the phone was rotated', async () => {
  const { page, list } = await openLongChatAtStart();
  await list.evaluate((element) => element.scrollTo(0, -3000));
  await page.waitForTimeout(500);
  await expectSameRowAfterRotation(page, list, 'article');
});

it('a tap on a quote scrolls to the quoted message, however old it is', async () => {
  const { page, list, oldest } = await openLongChatAtStart();
  await oldest.getByText('你好').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '引用' }).tap();
  await send(page, '那时候真好');
  const answer = list.locator('article').filter({ hasText: '那时候真好' });
  await expect.poll(() => topOf(answer), longTimeout).toBeLessThan(SCREEN_HEIGHT);
  await expect.poll(() => oldest.count(), longTimeout).toBe(0);
  await answer.getByRole('button', { name: '引用' }).tap();
  await expect.poll(() => topOf(oldest), longTimeout).toBeGreaterThan(0);
});

it('a quote says that its message was deleted, even after a restart', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  await say(ben, ann, '你好');
  const { page, restart } = await signedInPhone({}, ann);
  const list = await openChat(page, ben);
  await list.getByText('你好').waitFor();
  await chooseFromMenu(page, '你好', '引用');
  await send(page, '那时候真好');
  await list.getByText('未读').waitFor();
  await list.getByText('你好').first().evaluate(longPress);
  await page.getByRole('menuitem', { name: '删除' }).tap();
  await list.getByText('消息已删除').waitFor();
  await restart();
  await (await openChat(page, ben)).getByText('消息已删除').waitFor();
});

it('a user can read and send messages when the storage of the phone is full', async () => {
  const [ann, ben] = await Promise.all([newUser({ nickname: '安' }), newUser({ nickname: '本' })]);
  await say(ben, ann, '手机满了？');
  const annsPhone = await signedInPhone({}, ann);
  const { page } = annsPhone;
  await (await openChat(page, ben)).getByText('手机满了？').waitFor();
  const cdp = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  await cdp.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  const warning = page.getByText('手机存储空间不足').waitFor();
  for (let n = 1; n <= 3; n++) {
    await page.getByTestId('chat_text').last().tap();
    await page.keyboard.insertText(`${n}${'满'.repeat(900)}`);
    await page.keyboard.press('Enter');
  }
  await page.getByRole('log').last().getByText('3满').waitFor();
  await warning;

  // Wait until the message is sent, because the phone can't store unsent messages now.
  await page.getByRole('log').last().getByText('未读').waitFor();
  // The simulated quota doesn't apply to IndexedDB here, so let its writes fail.
  await page.addInitScript(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('', 'QuotaExceededError');
    };
  });
  await annsPhone.restart();
  await page.getByText('手机存储空间不足').waitFor();
  const list = await openChat(page, ben);
  await list.getByText('3满').waitFor();
  await send(page, '满了也能聊');
  await list.locator('article').filter({ hasText: '满了也能聊' }).waitFor();
  const bensPhone = await signedInPhone({}, ben);
  await (await openChat(bensPhone.page, ann)).getByText('满了也能聊').waitFor();
  // Failed writes are reported as errors, as expected.
  annsPhone.errors.length = 0;
});

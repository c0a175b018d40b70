/*
 * Checks that messages arrive once, in order and with the right time, even when the network, the
 * app or the storage fails. The tests cause a failure on one phone, by going offline, dropping
 * WebSocket packets or blocking writes, and then end it or restart the app. In several tests the
 * receiver signs in at the end, so that phone shows what has really reached the server. Comparing
 * the complete result of `textsOf` reveals missing, repeated and swapped messages at once.
 */
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { control, newUser } from './support/backEnd';
import { chooseFromMenu, longPress, say, send, textsOf } from './support/chatMessages';
import { longTimeout } from './support/longTimeout';
import { openChat } from './support/openChat';
import { signedInPhone } from './support/signIn';

it('messages that are sent in quick succession all appear in the right order', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({}, ann);
  await openChat(phone.page, ben);
  const words = ['一', '二', '三', '四', '五', '六'];
  // Doesn't wait for an answer from the server between the messages, so several can be under way
  // at the same time.
  for (const word of words) await send(phone.page, word);
  await expect.poll(() => textsOf(phone.page), longTimeout).toEqual(words);
});

it('each member of a group chat receives the messages of all other members', async () => {
  const people = await Promise.all(['安', '本', '陈'].map((nickname) => newUser({ nickname })));
  const members = people.map(({ userId }) => userId);
  const { id } = await control('group', { name: '周三夜跑', members });
  // The third member, 陈, writes without a phone. The other two sign in below, so each phone has to
  // show a message from someone who is neither of them.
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
  // The index makes the texts different: the first phone sends "我来 0" and the second "我来 1". Both
  // lists must then show both texts, so this covers a sender's own message as well.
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
  const { page } = await signedInPhone({}, ann);
  const list = await openChat(page, ben);
  await list.getByText('到了吗？').waitFor();

  // The chat is closed and opened again without a network, so the old message has to come from
  // what the phone has kept.
  await page.context().setOffline(true);
  await page.goBack();
  await openChat(page, ben);
  await list.getByText('到了吗？').waitFor();
  await send(page, '还在路上');
  await list.getByText('还在路上').waitFor();
  // The status element inside the list marks a message that is still being sent. Waiting for it
  // ensures that the menu below is opened before the delivery.
  const sendingMark = list.getByRole('status');
  await sendingMark.waitFor();
  await list.getByText('还在路上').evaluate(longPress);
  const menuItems = page.getByRole('menuitem');
  await menuItems.first().waitFor();

  // The menu stays open across this change on purpose, to check that its items don't switch under
  // the user's finger.
  await page.context().setOffline(false);
  await list.getByText(zh.unread).waitFor(longTimeout);
  // The open menu has kept its items, although the message can now be quoted and recalled.
  expect(await menuItems.allInnerTexts()).toEqual([zh.copy, zh.deleteIt]);
  expect(await textsOf(page)).toEqual(['到了吗？', '还在路上']);
});

it('a message that was written offline shows the time when it was sent', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page } = await signedInPhone({}, ann);
  const list = await openChat(page, ben);
  await page.context().setOffline(true);
  // Sets the clock of the page back by an hour, while the clock of the test stays correct. The
  // returned handle refers to a function in the page that restores the original `Date.now`.
  const correctClock = await page.evaluateHandle(() => {
    const { now } = Date;
    Date.now = () => now() - 60 * 60_000;
    return () => {
      Date.now = now;
    };
  });
  // Compares the displayed time with the correct clock. A message written at 12:00 is labelled
  // 11:00 by the page, which gives 60. After the delivery the label must say about 12:00, which
  // rounds to 0.
  const shownAgeInMinutes = async () => {
    const time = await list.locator('time').getAttribute('datetime');
    return Math.round((Date.now() - Date.parse(time!)) / 60_000);
  };
  await send(page, '还在路上');
  expect(await shownAgeInMinutes()).toBe(60);
  // The clock has to be right before the network returns, so that the wrong hour survives only if
  // the app keeps the time of writing.
  await correctClock.evaluate((correct) => correct());
  await page.context().setOffline(false);
  await list.getByText(zh.unread).waitFor(longTimeout);
  expect(await shownAgeInMinutes()).toBe(0);
});

it('an unsent message that the user deletes while offline is never delivered', async () => {
  const [ann, ben] = await Promise.all([newUser({ nickname: '安' }), newUser({ nickname: '本' })]);
  const { page, allowErrors } = await signedInPhone({}, ann);
  // Without a network the app logs this error, which is expected here.
  allowErrors(/Conversation sync failed/);
  const list = await openChat(page, ben);
  await page.context().setOffline(true);
  for (const text of ['写错了', '周六见']) await send(page, text);
  const sendingMarks = list.getByRole('status');
  // `nth` counts from zero, so this waits for the second mark. Both messages are then pending when
  // the first one is deleted.
  await sendingMarks.nth(1).waitFor();
  await chooseFromMenu(page, '写错了', zh.deleteIt);
  await list.getByText('写错了').waitFor({ state: 'detached' });
  await page.context().setOffline(false);
  await list.getByText(zh.unread).waitFor(longTimeout);

  // Ben signs in after "周六见" has been sent, so his list shows what the server has stored,
  // including a deleted message if it had slipped through.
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
  let lostPackets = 0;
  // Once a handler is set, Playwright no longer forwards messages in that direction, so both
  // handlers must pass them on. While the connection is broken, packets from the server are
  // dropped in both cases. Packets from the app still get through in the "response" case, so the
  // server stores a message whose confirmation the app never sees.
  await page.routeWebSocket('**/tcp?*', (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((data) => {
      if (isBroken && !reachesServer) lostPackets++;
      else server.send(data);
    });
    server.onMessage((data) => {
      if (isBroken) lostPackets++;
      else socket.send(data);
    });
  });
  // The route applies to sockets that are opened after it was set, so the app needs a new
  // connection.
  await phone.restart();
  const list = await openChat(page, ben);
  await send(page, '第一条');
  await list.getByText(zh.unread).waitFor();

  isBroken = true;
  await send(page, '第二条');
  await list.getByText('第二条').waitFor();
  // Restarting earlier could end the app before anything was lost, and the test would check an
  // ordinary delivery.
  await expect.poll(() => lostPackets).toBeGreaterThan(0);
  // Must come before the restart, or the new connection would lose its packets too.
  isBroken = false;
  await phone.restart();
  await openChat(page, ben);
  await list.getByText(zh.unread).waitFor(longTimeout);
  const bensPhone = await signedInPhone({}, ben);
  const bensList = await openChat(bensPhone.page, ann);
  await bensList.getByText('第二条').waitFor();
  // If the app sent the message again and the server treated it as new, "第二条" would appear twice
  // here.
  expect(await textsOf(bensPhone.page)).toEqual(['第一条', '第二条']);
  expect(await textsOf(page)).toEqual(['第一条', '第二条']);
});

it('a user can read and send messages when the storage of the phone is full', async () => {
  const [ann, ben] = await Promise.all([newUser({ nickname: '安' }), newUser({ nickname: '本' })]);
  await say(ben, ann, '手机满了？');
  const annsPhone = await signedInPhone({}, ann);
  const { page } = annsPhone;
  await (await openChat(page, ben)).getByText('手机满了？').waitFor();
  const cdp = await page.context().newCDPSession(page);
  const { origin } = new URL(page.url());
  // A quota of one byte leaves no room, whatever the phone has stored so far.
  await cdp.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  // Starts to wait before the messages are typed, and is awaited after them, so a warning that
  // shows for just a short time is not missed.
  const warning = page.getByText(zh.phoneFull).waitFor();
  for (let n = 1; n <= 3; n++) {
    await page.getByTestId('chat_text').last().tap();
    // `insertText` enters the 901 characters in one step, which is much faster than single key
    // presses. The number in front lets the test find the third message as "3满".
    await page.keyboard.insertText(`${n}${'满'.repeat(900)}`);
    await page.keyboard.press('Enter');
  }
  await page.getByRole('log').last().getByText('3满').waitFor();
  await warning;

  // Wait until the message is sent, because the phone can't store unsent messages now.
  await page.getByRole('log').last().getByText(zh.unread).waitFor();
  // The storage quota that the test has set doesn't limit IndexedDB, so make its writes fail as well.
  await page.addInitScript(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('', 'QuotaExceededError');
    };
  });
  await annsPhone.restart();
  await page.getByText(zh.phoneFull).waitFor();
  const list = await openChat(page, ben);
  await list.getByText('3满').waitFor();
  await send(page, '满了也能聊');
  await list.locator('article').filter({ hasText: '满了也能聊' }).waitFor();
  // Ben's phone proves that the message was delivered, and not just displayed on the phone that
  // couldn't store it.
  const bensPhone = await signedInPhone({}, ben);
  await (await openChat(bensPhone.page, ann)).getByText('满了也能聊').waitFor();
});

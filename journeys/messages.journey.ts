/*
 * Plays journeys through the chat list and single chats in a browser, with a back end that the
 * tests steer directly. Apart from the last journey, each one creates two new users, lets one
 * write to the other through the back end, and checks what the recipient's phone shows. New users
 * keep the journeys independent, because no chat is left over from an earlier one. Checks that
 * something is absent come after a wait for something that must be there, or after a pause of
 * `DOUBLE_TAP_MS`; otherwise they would pass before the app had reacted.
 */
import { createClient } from '@connectrpc/connect';
import type { Locator, Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { Relation } from '@/api/schema/gen/sns/v1/sns_pb';
import zh from '@/app/texts/zh.json';
import { control, gateway, newUser } from './support/backEnd';
import { say } from './support/chatMessages';
import { openMessages, rowOf } from './support/conversations';
import { drag } from './support/drag';
import { longTimeout } from './support/longTimeout';
import type { Phone } from './support/phone';
import { signedInPhone } from './support/signIn';

/** Taps that are further apart than this don't count as a double tap. */
const DOUBLE_TAP_MS = 600;

/** Records the number in the badge on the app's icon. */
async function trackBadge(page: Page) {
  // Callers get the object and not the number, because the count changes later. A copied number
  // would stay at 0.
  const shown = { badge: 0 };
  // The callback runs in the test process, so it can write to `shown`, which page code can't
  // reach.
  await page.exposeFunction('showBadge', (count: number) => {
    shown.badge = count;
  });
  await page.evaluate(() => {
    const { showBadge } = window as unknown as { showBadge(count: number): Promise<void> };
    // A call without a count is recorded as 0, the same as a cleared badge. These replacements
    // belong to the current document, so a reload of the page would drop them.
    navigator.setAppBadge = async (count = 0) => showBadge(count);
    navigator.clearAppBadge = async () => showBadge(0);
  });
  return shown;
}

it('all devices show the same unread count in the chat list, on the tab and on the app icon', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const first = await signedInPhone({}, ann);
  await openMessages(first);
  const icon = await trackBadge(first.page);
  // Returns the texts in the chat's row and on the tab as a pair of lists. `allTextContents`
  // doesn't wait, and a badge that doesn't exist gives an empty list.
  const unread = ({ page }: Phone) =>
    Promise.all([
      rowOf(page, bob).getByTestId('unread').allTextContents(),
      page.getByTestId('tab_chat').locator('em').allTextContents(),
    ]);
  // A count of 2 must appear as [['2'], ['2']]. A count of 0 must appear as [[], []], which means
  // that the badges are gone and don't show "0".
  const shows = async (phone: Phone, count: number) => {
    const texts = count > 0 ? [String(count)] : [];
    await expect.poll(() => unread(phone), longTimeout).toEqual([texts, texts]);
  };
  // The first phone is already open and its badge is tracked, so these two messages must raise the
  // counts without a reload.
  await say(bob, ann, '在吗');
  await say(bob, ann, '今晚一起吃饭吗？');
  await shows(first, 2);
  await expect.poll(() => icon.badge, longTimeout).toBe(2);

  // This phone belongs to the same user as the first one. It starts with the two messages already
  // unread, so it must learn the count from the back end.
  const second = await signedInPhone({}, ann);
  await openMessages(second);
  await shows(second, 2);
  await rowOf(second.page, bob).tap();
  // Going back before the messages are on the screen could leave the chat unread.
  await second.page.getByRole('log').getByText('今晚一起吃饭吗？').waitFor();
  await second.page.goBack();
  await shows(second, 0);

  // A dialog is open on the first phone by now and has to be confirmed. The chat is never opened
  // on this phone, so its counts can only fall to 0 because the chat was read on the other one.
  await first.page.getByTestId('confirm_dialog').getByText(zh.confirm).tap();
  await shows(first, 0);
  await expect.poll(() => icon.badge, longTimeout).toBe(0);
}, 120_000);

it('no focus ring appears in the chat list when the user returns from typing a message', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  await say(bob, ann, '在吗');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  await openMessages(phone);
  await rowOf(page, bob).tap();
  await page.getByTestId('chat_text').tap();
  // The typing matters: after keyboard input, browsers tend to show a focus ring even on an
  // element that a script focuses.
  await page.keyboard.type('ok');
  await page.goBack();
  // Some button must have the focus before the ring is checked. Without this wait, the count would
  // also be 0 if nothing had been focused yet.
  await page.locator('button:focus').waitFor();
  expect(await page.locator('button:focus-visible').count()).toBe(0);
});

it('a double tap outside the settings panel closes the panel without opening a chat', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  await say(bob, ann, '在吗');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  await openMessages(phone);
  await rowOf(page, bob).waitFor();
  // The row is measured before the panel opens, because the double click needs its place on the
  // screen and not the element.
  const { y, height } = (await rowOf(page, bob).boundingBox())!;
  await page.getByTestId('message_main').getByRole('button', { name: zh.settings }).tap();
  // Clicks at coordinates hit whatever lies on top there. A click on the row itself would first
  // wait until nothing covers the row.
  await page.mouse.dblclick(180, y + height / 2);
  await page.getByTestId('setting').waitFor({ state: 'hidden' });
  // Gives a chat that the second tap opened by mistake the time to appear.
  await page.waitForTimeout(DOUBLE_TAP_MS);
  expect(await page.getByTestId('chat').count()).toBe(0);
});

it('the messages of a deleted chat don’t reappear when the other person writes again', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  await say(bob, ann, '晚上好');
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  await openMessages(phone);
  await rowOf(page, bob).getByText('晚上好').waitFor();
  const row = page.getByRole('listitem').filter({ hasText: '晚上好' });
  const { y, height } = (await row.boundingBox())!;
  // Drags 180 pixels to the left at the row's middle, which brings up the delete button.
  await drag(page, [300, y + height / 2], [120, y + height / 2]);
  await row.getByRole('button', { name: zh.deleteIt }).dblclick();
  // The second tap must not confirm the deletion. Wait until another tap counts as a new one.
  await page.waitForTimeout(DOUBLE_TAP_MS);
  await row.getByRole('button', { name: zh.deleteQuestion }).tap();
  await row.waitFor({ state: 'detached' });

  // After the restart, the empty list shows that the deletion was stored and didn't just change
  // the view.
  await phone.restart();
  await openMessages(phone);
  await page.getByText(zh.noMessages).waitFor();
  await say(bob, ann, '在吗');
  await rowOf(page, bob).getByText('在吗').tap();
  await page.getByRole('log').getByText('在吗').waitFor();
  // The new message is already in the log here, so the old one would be found if it had come back.
  expect(await page.getByRole('log').getByText('晚上好').count()).toBe(0);
});

const hasFocus = (element: Locator) => element.evaluate((one) => one === document.activeElement);

it('users can open and close chats and snaps (view-once photos) with the keyboard alone', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({ reducedMotion: 'reduce' }, ann);
  const { page } = phone;
  const picture = sharp({ create: { width: 60, height: 40, channels: 3, background: '#18b590' } });
  const body = await picture.png().toBuffer();
  // The name of the picture's host ends in `.test`, which is reserved and leads to no server, so
  // the picture has to be answered here. The route is set before the message can make the app ask
  // for it.
  await page.context().route(/flame\.png/, (route) => route.fulfill({ body }));
  const content = { type: 17, flame: { url: 'https://cdn.quon.test/flame.png' } };
  await control('say', { from: bob.userId, to: ann.userId, content });
  await openMessages(phone);
  await rowOf(page, bob).press('Enter');
  await page.getByRole('log').getByText(zh.snapTapToView).press('Enter');
  const photo = page.getByTestId('snap_viewer');
  await photo.getByText(zh.snapHoldToView).waitFor();
  await photo.press('Enter');
  await photo.getByText(new RegExp(zh.snapExpiresIn.replace('@x', '\\d'))).waitFor();
  await page.keyboard.press('Escape');
  await photo.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: zh.back }).last().press('Enter');
  // The focus must return to the row that opened the chat, or keyboard users would lose their
  // place in the list.
  await expect.poll(() => hasFocus(rowOf(page, bob))).toBe(true);
});

it('holding down the Enter key doesn’t delete a chat without confirmation', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  await say(bob, ann, '在吗');
  const phone = await signedInPhone({ reducedMotion: 'reduce' }, ann);
  const { page } = phone;
  await openMessages(phone);
  // Opening and closing the chat puts the focus on its row, which is the starting point for the
  // Tab key below.
  await rowOf(page, bob).press('Enter');
  await page.getByRole('button', { name: zh.back }).last().press('Enter');
  await expect.poll(() => hasFocus(rowOf(page, bob))).toBe(true);

  // Moves the focus to the "Delete" button and back.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Shift+Tab');
  expect(await hasFocus(rowOf(page, bob))).toBe(true);

  await page.keyboard.press('Tab');
  // Repeated `down` calls without `up` act like a held key: the first is a normal press, and the
  // other four are marked as repeats. Only the first may count, so the chat must stop at the
  // question.
  for (let n = 0; n < 5; n++) await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  const confirm = page.getByRole('button', { name: zh.deleteQuestion });
  await confirm.waitFor();
  await page.waitForTimeout(DOUBLE_TAP_MS);
  // The question still has the focus after the pause, so the held key has not confirmed it. The
  // separate press that follows must do so.
  expect(await hasFocus(confirm)).toBe(true);
  await page.keyboard.press('Enter');
  await rowOf(page, bob).waitFor({ state: 'detached' });
});

it('a chat with a banned user can’t be opened until the ban is lifted', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  await say(bob, ann, '周六见');
  // The same object describes the ban and its removal, so both calls concern the same user and
  // kind.
  const ban = { userId: bob.userId, kind: 'account' };
  await control('ban', ban);
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  await openMessages(phone);
  await rowOf(page, bob).tap();
  await page.getByText(zh.userBanned).waitFor();
  await page.getByTestId('tip_dialog').getByRole('button').tap();
  // Closing the tip must also close the chat, so that the user doesn't stay in a chat with a
  // banned user.
  await page.getByTestId('chat').waitFor({ state: 'detached' });

  await control('unban', ban);
  await say(bob, ann, '我回来了');
  await phone.restart();
  await openMessages(phone);
  await rowOf(page, bob).getByText('我回来了').tap();
  // The message from before the ban must still be there next to the new one.
  for (const text of ['周六见', '我回来了']) await page.getByRole('log').getByText(text).waitFor();
}, 60_000);

it('a banned user stays in the list of followed users', async () => {
  const [ann, bob] = await Promise.all([newUser(), newUser({ nickname: '阿泽' })]);
  const headers = { Authorization: `Bearer ${ann.token}` };
  const relation = createClient(Relation, gateway());
  await relation.follow({ sourceId: bob.userId }, { headers });
  // The ban comes after the follow and before the sign-in, so the app loads its list when the
  // followed user is already banned.
  await control('ban', { userId: bob.userId, kind: 'account' });
  const { page } = await signedInPhone({}, ann);
  await page.getByRole('button', { name: zh.meTab, exact: true }).tap();
  await page.getByRole('button', { name: `1 ${zh.follow}` }).tap();
  await page.getByTestId('friend').getByText('阿泽').waitFor();
  // Asks the back end as well, because the app could show a followed user whom the back end no
  // longer returns.
  const { list } = await relation.getFollowing({}, { headers });
  expect(list.map(({ userId }) => userId)).toEqual([bob.userId]);
});

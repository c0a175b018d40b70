/*
 * Checks how the app tells a user about incoming messages: with a banner, with the unread count on
 * the chat tab, and with a system notification. Each test creates a receiver, signs in one or two
 * phones for that user, and then sends messages through `receiveFromNewUser`. The count on the tab
 * also serves as the signal that a page has processed a message, so the later steps wait for it.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { newUser } from './support/backEnd';
import { say } from './support/chatMessages';
import { longTimeout } from './support/longTimeout';
import { signedInPhone } from './support/signIn';

/**
 * Creates another sender on every call, so two messages to the same receiver come from two
 * different users who share a nickname.
 */
async function receiveFromNewUser(receiver: { userId: number }, text: string) {
  const writer = await newUser({ nickname: '阿泽' });
  await say(writer, receiver, text);
}

/**
 * Needs the exact match, because a search for "1" would otherwise also accept "12". It waits for
 * the number and fails on a timeout, so callers need no assertion.
 */
const showsUnread = (page: Page, count: number) =>
  page.getByTestId('tab_chat').getByText(String(count), { exact: true }).waitFor();

it('a new message appears as a banner and in the unread count', async () => {
  const ann = await newUser();
  const { page, screenshot } = await signedInPhone({}, ann);
  // Screen readers announce the banner, because it is in an element with the role "status".
  const banners = page.getByRole('status').getByTestId('message_banner');
  const banner = banners.filter({ hasText: '阿泽给你发来消息：今晚一起吃饭吗？' });
  // The app shows no banners in its first seconds, because an ad may cover the screen then.
  let sentCount = 0;
  // Sends another message on every poll, because a message that arrives too early never gets a
  // banner. If the banner shows up on the third attempt, `sentCount` is 3 and the tab must show 3.
  const sendAndCheck = async () => {
    await receiveFromNewUser(ann, '今晚一起吃饭吗？');
    sentCount++;
    return banner.isVisible();
  };
  await expect.poll(sendAndCheck, { interval: 1000, timeout: 20_000 }).toBe(true);
  await showsUnread(page, sentCount);
  await screenshot('message-banner');
});

it('new messages reach only the device where the user has logged in most recently', async () => {
  const ann = await newUser();
  await receiveFromNewUser(ann, '今晚一起吃饭吗？');
  const first = await signedInPhone({}, ann);
  await showsUnread(first.page, 1);
  const second = await signedInPhone({}, ann);
  await showsUnread(second.page, 1);
  const question = first.page.getByTestId('confirm_dialog').filter({ hasText: zh.loggedInElsewhere });
  await question.waitFor();

  // The question on the first phone is still unanswered here. That phone has to stay at 1 until
  // the user confirms, and then catches up to 2.
  await receiveFromNewUser(ann, '在吗');
  await showsUnread(second.page, 2);
  // If the first device also received the message, it would show it within this time.
  await first.page.waitForTimeout(1000);
  await showsUnread(first.page, 1);
  await question.getByText(zh.confirm).click();
  await showsUnread(first.page, 2);
  await question.waitFor({ state: 'detached' });
});

it('a new message creates a system notification while the app is in the background', async () => {
  const ann = await newUser();
  const { page } = await signedInPhone({ permissions: ['notifications'] }, ann);
  // Record the calls, because headless browsers lose some notifications.
  const notifications: string[] = [];
  await page.exposeFunction('recordNotification', (text: string) => notifications.push(text));
  await page.evaluate(() => {
    const { recordNotification } = window as unknown as { recordNotification(text: string): Promise<void> };
    // Replaces the method in the page itself, so the test sees calls from page code. Title and
    // body become one string, such as "阿泽: 今晚一起吃饭吗？".
    ServiceWorkerRegistration.prototype.showNotification = (title, options) =>
      recordNotification(`${title}: ${options?.body}`);
  });
  await receiveFromNewUser(ann, '你好');
  await showsUnread(page, 1);
  // The `freeze` event stands in for the move to the background. The message before it proves that
  // delivery already works, so a missing notification can't be blamed on a slow connection.
  await page.evaluate(() => document.dispatchEvent(new Event('freeze')));
  await receiveFromNewUser(ann, '今晚一起吃饭吗？');
  await expect.poll(() => notifications, longTimeout).toContain('阿泽: 今晚一起吃饭吗？');
});

import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { control, newUser } from './support/backEnd';
import { longTimeout } from './support/longTimeout';
import { signedInPhone } from './support/signIn';

async function writeTo({ userId }: { userId: number }, text: string) {
  const writer = await newUser({ nickname: '阿泽' });
  await control('say', { from: writer.userId, to: userId, text });
}

const showsUnread = (page: Page, count: number) =>
  page.getByTestId('tab_chat').getByText(String(count), { exact: true }).waitFor();

it('new messages appear as a banner and an unread count on the device that is signed in', async () => {
  const ann = await newUser();
  let sent = 0;
  const write = async (text: string) => {
    await writeTo(ann, text);
    sent++;
  };

  const { page, screenshot } = await signedInPhone({}, ann);
  // Its role lets screen readers announce the banner.
  const banners = page.getByRole('status').getByTestId('message_banner');
  const banner = banners.filter({ hasText: '阿泽给你发来消息：今晚一起吃饭吗？' });
  // No banners appear while the ad may still be shown after the start of the app, so write until one does.
  const untilShown = { interval: 1000, timeout: 20_000 };
  await expect.poll(() => write('今晚一起吃饭吗？').then(() => banner.isVisible()), untilShown).toBe(true);
  await showsUnread(page, sent);
  await screenshot('message-banner');

  const other = await signedInPhone({}, ann);
  await showsUnread(other.page, sent);
  const question = page.getByTestId('confirm_dialog').filter({ hasText: '您的账号已在其他设备登录' });
  await question.waitFor();
  await write('在吗');
  await showsUnread(other.page, sent);
  await showsUnread(page, sent - 1);
  await question.getByText('确认').click();
  await showsUnread(page, sent);
  await question.waitFor({ state: 'detached' });
});

it('a new message creates a system notification while the app is in the background', async () => {
  const ann = await newUser();
  const { page } = await signedInPhone({ permissions: ['notifications'] }, ann);
  // Headless browsers lose some notifications, so record the calls instead.
  const notifications: string[] = [];
  await page.exposeFunction('recordNotification', (text: string) => notifications.push(text));
  await page.evaluate(() => {
    const { recordNotification } = window as unknown as { recordNotification(text: string): Promise<void> };
    ServiceWorkerRegistration.prototype.showNotification = (title, options) =>
      recordNotification(`${title}: ${options?.body}`);
  });
  await writeTo(ann, '你好');
  await showsUnread(page, 1);
  await page.evaluate(() => document.dispatchEvent(new Event('freeze')));
  await writeTo(ann, '今晚一起吃饭吗？');
  await expect.poll(() => notifications, longTimeout).toContain('阿泽: 今晚一起吃饭吗？');
});

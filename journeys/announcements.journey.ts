import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { control, newUser } from './support/backEnd';
import { signedInPhone } from './support/signIn';

async function writeTo({ userId }: { userId: number }, text: string) {
  const writer = await newUser({ nickname: '阿泽' });
  await control('say', { from: writer.userId, to: userId, text });
}

const showsUnread = (page: Page, count: number) =>
  page.getByTestId('tab_chat').getByText(String(count), { exact: true }).waitFor();

it('new messages show at the Messages tab and over any page, on whichever phone has the account', async () => {
  const ann = await newUser();
  let sent = 0;
  const write = async (text: string) => {
    await writeTo(ann, text);
    sent++;
  };

  const { page, screenshot } = await signedInPhone({}, ann);
  // Screen readers tell of it, too.
  const spoken = page.getByRole('status').getByTestId('message_banner');
  const banner = spoken.filter({ hasText: '阿泽给你发来消息：今晚一起吃饭吗？' });
  // Nothing is announced as long as the ad after the start may come.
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

it('in the background a new message becomes a notification of the phone', async () => {
  const ann = await newUser();
  const { page } = await signedInPhone({ permissions: ['notifications'] }, ann);
  // A browser without a desktop loses some of the notifications that it has taken: what it is told counts.
  const told: string[] = [];
  await page.exposeFunction('tell', (text: string) => told.push(text));
  await page.evaluate(() => {
    const { tell } = window as unknown as { tell(text: string): Promise<void> };
    ServiceWorkerRegistration.prototype.showNotification = (title, options) =>
      tell(`${title}: ${options?.body}`);
  });
  await writeTo(ann, '你好');
  await showsUnread(page, 1);
  await page.evaluate(() => document.dispatchEvent(new Event('freeze')));
  await writeTo(ann, '今晚一起吃饭吗？');
  await expect.poll(() => told, { timeout: 20_000 }).toContain('阿泽: 今晚一起吃饭吗？');
});

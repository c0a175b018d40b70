import type { Page } from 'playwright-core';
import en from '@/app/texts/en.json';
import zh from '@/app/texts/zh.json';

/**
 * Opens a link in the app, as if another app or website contained it. For links to a user or a chat, this
 * also confirms the dialog which warns that the other user will see the visit.
 */
export async function openLink(page: Page, link: string): Promise<void> {
  await page.evaluate((hash) => {
    location.hash = hash;
  }, link);
  if (!/^quonapp:\/\/(user|convo)/.test(link)) return;
  const dialog = page.getByTestId('confirm_dialog');
  // Use the keyboard, because the app ignores taps on a dialog that has only just appeared.
  await dialog.getByRole('button', { name: new RegExp(`${zh.confirm}|${en.confirm}`) }).press('Enter');
  await dialog.waitFor({ state: 'detached' });
}

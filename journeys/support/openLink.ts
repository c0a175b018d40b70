import type { Page } from 'playwright-core';

/** As a link from elsewhere does. Where somebody will see who came, the app asks before it opens his page. */
export async function openLink(page: Page, link: string): Promise<void> {
  await page.evaluate((text) => {
    location.hash = text;
  }, link);
  if (!/^quonapp:\/\/(user|convo)/.test(link)) return;
  const question = page.getByTestId('confirm_dialog');
  await question.getByRole('button', { name: /确认|Confirm/ }).click();
  await question.waitFor({ state: 'detached' });
}

/*
 * Opens two pages in one browser context and checks that claiming the app in the second shows the
 * consent page there and the other-window notice in the first.
 */
import { it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { newPhone } from './support/phone';

it('tapping "Use Here" in a second window moves the app there from the first window', async () => {
  const { page } = await newPhone();
  await page.getByTestId('consent').waitFor();
  const secondWindow = await page.context().newPage();
  await secondWindow.goto(page.url());
  await secondWindow.getByText(zh.useHere).click();
  await secondWindow.getByTestId('consent').waitFor();
  await page.getByText(zh.otherWindow).waitFor();
});

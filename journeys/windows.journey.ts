import { it } from 'vitest';
import { newPhone } from './support/phone';

it('tapping "Use Here" in a second window moves the app there from the first window', async () => {
  const { page } = await newPhone();
  await page.getByTestId('consent').waitFor();
  const secondWindow = await page.context().newPage();
  await secondWindow.goto(page.url());
  await secondWindow.getByText('在这里使用').click();
  await secondWindow.getByTestId('consent').waitFor();
  await page.getByText('Quon 正在另一个窗口中运行').waitFor();
});

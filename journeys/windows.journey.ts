import { it } from 'vitest';
import { newPhone } from './support/phone';

it('a second window takes over the app when the user confirms it, and the first one stops', async () => {
  const { page } = await newPhone();
  await page.getByTestId('consent').waitFor();
  const secondWindow = await page.context().newPage();
  await secondWindow.goto(page.url());
  await secondWindow.getByText('在这里使用').click();
  await secondWindow.getByTestId('consent').waitFor();
  await page.getByText('Quon 正在另一个窗口中运行').waitFor();
});

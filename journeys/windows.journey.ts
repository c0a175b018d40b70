import { it } from 'vitest';
import { newPhone } from './support/phone';

it('the app stops in the first window when the user continues in a second window', async () => {
  const { page } = await newPhone();
  await page.getByTestId('consent').waitFor();
  const secondWindow = await page.context().newPage();
  await secondWindow.goto(page.url());
  await secondWindow.getByText('在这里使用').click();
  await secondWindow.getByTestId('consent').waitFor();
  await page.getByText('Quon 正在另一个窗口中运行').waitFor();
});

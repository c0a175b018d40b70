import { it } from 'vitest';
import { newPhone } from './support/phone';

it('runs in one window, and in another one only if the user wants it there', async () => {
  const { page } = await newPhone();
  await page.getByTestId('consent').waitFor();
  const other = await page.context().newPage();
  await other.goto(page.url());
  await other.getByText('在这里使用').click();
  await other.getByTestId('consent').waitFor();
  await page.getByText('Quon 正在另一个窗口中运行').waitFor();
});

import { expect, it } from 'vitest';
import { phone } from './support/phone';

it('asks for consent once, then for a login', async () => {
  const first = await phone({ language: 'en' });
  const consent = first.page.getByTestId('consent');
  await consent.waitFor();
  await first.screenshot('consent');
  await first.restart();
  await first.page.getByText('Agree & Continue').click();
  const login = first.page.getByTestId('login_main');
  await login.waitFor();
  await first.screenshot('login');

  await first.restart();
  await login.waitFor();
  expect(await consent.count()).toBe(0);
});

it('ends when the user disagrees', async () => {
  const { page } = await phone();
  await page.getByText('不同意，退出应用').click();
  await expect
    .poll(() => page.isClosed() || page.url())
    .toSatisfy((end) => end === true || end === 'about:blank');
});

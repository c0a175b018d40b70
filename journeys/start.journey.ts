import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { newPhone, type Phone } from './support/phone';
import { signedInPhone } from './support/signIn';

it('asks for consent once, then for a login', async () => {
  const { page, restart, screenshot } = await newPhone({ language: 'en' });
  const consent = page.getByTestId('consent');
  await consent.waitFor();
  await screenshot('consent');
  await restart();
  await page.getByText('Agree & Continue').click();
  const login = page.getByTestId('login_main');
  await login.waitFor();
  await screenshot('login');

  await restart();
  await login.waitFor();
  expect(await consent.count()).toBe(0);
});

it('leaves a slow line to its pages before the Chinese font takes it', async () => {
  const startSlowly = async ({ page, restart }: Phone) => {
    const list = /index-.*\.css/;
    await page.route(list, async (request) => {
      await page.waitForTimeout(1000);
      await request.continue();
    });
    const isListed = page.waitForEvent('requestfinished', (request) => list.test(request.url()));
    await restart();
    await isListed;
    return () =>
      page.evaluate(() =>
        [...document.fonts].some((part) => /Noto Sans SC/.test(part.family) && part.status === 'loaded'),
      );
  };
  const newcomer = await newPhone();
  const hasFont = await startSlowly(newcomer);
  const expectNoFont = async () => {
    await newcomer.page.getByTestId('consent').waitFor();
    await newcomer.page.waitForTimeout(1000);
    expect(await hasFont()).toBe(false);
  };
  await expectNoFont();
  // The next start has its list at once, from the first.
  await newcomer.page.unrouteAll();
  await newcomer.restart();
  await expectNoFont();
  await expect.poll(await startSlowly(await signedInPhone()), { timeout: 20_000 }).toBe(true);
});

it('ends when the user disagrees, also with two taps: where he came from, however slowly that answers, or with nothing', async () => {
  const { page, restart } = await newPhone();
  const app = page.url();
  const disagree = (shown: Page) => shown.getByText('不同意，退出应用').dblclick({ noWaitAfter: true });
  const before = new URL('/app_icon.png', app).href;
  // A second tap that also went back would end here.
  await page.goto(`${before}?earlier`);
  await page.evaluate(() => {
    for (let entry = 0; entry < 6; entry++) history.pushState(null, '');
  });
  await page.goto(before);
  await restart();
  await page.route(before, async (request) => {
    await page.waitForTimeout(1000);
    await request.continue();
  });
  await disagree(page);
  await expect.poll(() => page.url()).toBe(before);

  const newTab = await page.context().newPage();
  await newTab.evaluate((address) => location.replace(address), app);
  await disagree(newTab);
  await expect.poll(() => newTab.url()).toBe('about:blank');
});

it('says that it could not start, and tries again', async () => {
  const { page, restart, errors } = await newPhone();
  await page.getByTestId('consent').waitFor();
  const code = /start-.*\.js/;
  await page.context().route(code, (request) => request.abort());
  await restart();
  const retry = page.getByText('重试');
  await retry.waitFor();
  await page.context().unroute(code);
  errors.length = 0;
  await retry.click();
  await page.getByTestId('consent').waitFor();
});

it('says what to do where the browser keeps a page on plain http from what the app needs', async () => {
  const { page, restart } = await newPhone();
  await page.addInitScript(() => Object.defineProperty(window, 'isSecureContext', { value: false }));
  await restart();
  await page.getByText('adb reverse').waitFor();
});

it('asks the user to update a browser that lacks something the app needs', async () => {
  const { page, restart } = await newPhone();
  await page.addInitScript(() => Reflect.deleteProperty(AbortSignal, 'any'));
  await restart();
  await page.getByText('This browser is too old for Quon.').waitFor();
});

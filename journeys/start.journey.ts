import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { longTimeout } from './support/longTimeout';
import { newPhone, type Phone } from './support/phone';
import { signedInPhone } from './support/signIn';

it('the app asks for consent until the user agrees, and for a login from then on', async () => {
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

it('on a slow network, the Chinese font loads only after the first pages', async () => {
  /** Restarts the app on a slow network. Returns a function that tells whether a part of the font has loaded. */
  const restartSlowly = async ({ page, restart }: Phone) => {
    const fontStyleSheet = /index-.*\.css/;
    await page.route(fontStyleSheet, async (request) => {
      await page.waitForTimeout(1000);
      await request.continue();
    });
    const isStyleSheetLoaded = page.waitForEvent('requestfinished', (request) =>
      fontStyleSheet.test(request.url()),
    );
    await restart();
    await isStyleSheetLoaded;
    return () =>
      page.evaluate(() =>
        [...document.fonts].some((part) => /Noto Sans SC/.test(part.family) && part.status === 'loaded'),
      );
  };
  const firstStart = await newPhone();
  const hasFont = await restartSlowly(firstStart);
  const expectNoFont = async () => {
    await firstStart.page.getByTestId('consent').waitFor();
    await firstStart.page.waitForTimeout(1000);
    expect(await hasFont()).toBe(false);
  };
  await expectNoFont();
  // At the next start, the style sheet comes from the cache, but the network still counts as slow.
  await firstStart.page.unrouteAll();
  await firstStart.restart();
  await expectNoFont();

  const isFontLoadedAfterLogin = await restartSlowly(await signedInPhone());
  await expect.poll(isFontLoadedAfterLogin, longTimeout).toBe(true);
});

it('if the user refuses the consent, the app closes or returns to the page before it, also after a double tap', async () => {
  const { page, restart } = await newPhone();
  const app = page.url();
  const refuse = (tab: Page) => tab.getByText('不同意，退出应用').dblclick({ noWaitAfter: true });
  const previousPage = new URL('/app_icon.png', app).href;
  // If each of the two taps went back, the browser would end up at this address.
  await page.goto(`${previousPage}?earlier`);
  await page.evaluate(() => {
    for (let entry = 0; entry < 6; entry++) history.pushState(null, '');
  });
  await page.goto(previousPage);
  await restart();
  await page.route(previousPage, async (request) => {
    await page.waitForTimeout(1000);
    await request.continue();
  });
  await refuse(page);
  await expect.poll(() => page.url()).toBe(previousPage);

  // In a new tab, there is no page before the app.
  const newTab = await page.context().newPage();
  await newTab.evaluate((address) => location.replace(address), app);
  await refuse(newTab);
  await expect.poll(() => newTab.url()).toBe('about:blank');
});

it('if the app’s code fails to load, the app says so and offers a retry', async () => {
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

it('on an insecure address, the app explains how to open it on localhost', async () => {
  const { page, restart } = await newPhone();
  await page.addInitScript(() => Object.defineProperty(window, 'isSecureContext', { value: false }));
  await restart();
  await page.getByText('adb reverse').waitFor();
});

it('in a browser that is too old, the app asks the user to update it', async () => {
  const { page, restart } = await newPhone();
  await page.addInitScript(() => Reflect.deleteProperty(AbortSignal, 'any'));
  await restart();
  await page.getByText('This browser is too old for Quon.').waitFor();
});

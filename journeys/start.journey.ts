/*
 * Starts the app on simulated phones and checks what the user sees first, both normally and under
 * conditions such as a slow font, missing code or an old browser. Most tests get a phone from
 * `newPhone` or `signedInPhone`, change something about its browser or network, and call `restart`
 * so that the app starts under the new condition. Routes, event listeners and init scripts meant
 * for a start must therefore be in place before `restart`. The expectations poll or wait for an
 * element, because the app reacts asynchronously.
 */
import type { Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { longTimeout } from './support/longTimeout';
import { newPhone, type Phone } from './support/phone';
import { signedInPhone } from './support/signIn';
import { waitForPrefetch } from './support/waitForPrefetch';

it('the app asks for consent at each start until the user agrees, then shows the login page', async () => {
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
  // `count()` doesn't wait, so without this line it could return 0 just because nothing has been
  // rendered yet.
  await login.waitFor();
  expect(await consent.count()).toBe(0);
});

describe('on a slow network, the font for Chinese texts', () => {
  const fontStyleSheet = /index-.*\.css/;

  /** Restarts the app. The font's style sheet arrives a second after the first page has appeared. */
  async function restartSlowly({ page, restart }: Phone): Promise<void> {
    // A new phone starts with `consent`, a signed-in phone with `main`.
    const firstPage = page.getByTestId(/^(consent|main)$/);
    await page.route(fontStyleSheet, async (request) => {
      // The style sheet waits for the first page. If the first page also waited for the style sheet, this
      // deadlock would make the test fail.
      await firstPage.waitFor();
      await page.waitForTimeout(1000);
      await request.continue();
    });
    // Listen before the restart, or the event could fire before anyone waits for it.
    const styleSheetLoaded = page.waitForEvent('requestfinished', (request) =>
      fontStyleSheet.test(request.url()),
    );
    await restart();
    await styleSheetLoaded;
  }

  // Before the style sheet arrives, the page knows no such font and the result is false. One
  // loaded font face is enough for true.
  const isFontLoaded = ({ page }: Phone) =>
    page.evaluate(() =>
      [...document.fonts].some(({ family, status }) => /Noto Sans SC/.test(family) && status === 'loaded'),
    );

  async function expectNoFontOnFirstPage(phone: Phone): Promise<void> {
    await phone.page.getByTestId('consent').waitFor();
    // Gives an unwanted download time to finish. Checked at once, the font would be missing in any
    // case.
    await phone.page.waitForTimeout(1000);
    expect(await isFontLoaded(phone)).toBe(false);
  }

  it('doesn’t delay the app’s first page', async () => {
    const phone = await newPhone();
    await restartSlowly(phone);
    await expectNoFontOnFirstPage(phone);
    // The second start runs without the artificial delay, so the result doesn't depend on a late
    // style sheet.
    await phone.page.unrouteAll();
    await phone.restart();
    await expectNoFontOnFirstPage(phone);
  });

  it('is loaded after the app’s first page has appeared', async () => {
    const phone = await signedInPhone();
    await restartSlowly(phone);
    // The style sheet only declares the font, whose files load later, hence the polling.
    await expect.poll(() => isFontLoaded(phone), longTimeout).toBe(true);
  });
});

describe('the button "Disagree & Quit"', () => {
  const refuse = (page: Page) => page.getByText(zh.disagreeAndQuit).dblclick({ noWaitAfter: true });

  it('goes back only one page in the browser’s history, even after a double tap', async () => {
    const { page, restart } = await newPhone();
    const previousPage = new URL('/app_icon.png', page.url()).href;
    // If each of the two taps went back, the browser would end up at this URL.
    await page.goto(`${previousPage}?earlier`);
    // `pushState` without a URL keeps the address, so seven entries in a row end in `?earlier`.
    // Going back between one and seven pages too far is therefore noticed.
    await page.evaluate(() => {
      for (let entry = 0; entry < 6; entry++) history.pushState(null, '');
    });
    await page.goto(previousPage);
    await restart();
    // The slow answer keeps the app on the screen long enough to receive the second tap.
    await page.route(previousPage, async (request) => {
      await page.waitForTimeout(1000);
      await request.continue();
    });
    await refuse(page);
    await expect.poll(() => page.url()).toBe(previousPage);
  });

  it('replaces the app with a blank page if the browser tab has no previous page', async () => {
    const { page } = await newPhone();
    const app = page.url();
    // Close the app here, because it can run in only one tab.
    await page.goto('about:blank');
    const newTab = await page.context().newPage();
    // `replace` overwrites the new tab's only history entry, so there is nothing to go back to.
    await newTab.evaluate((url) => location.replace(url), app);
    await refuse(newTab);
    // The tab also began at this URL, but `refuse` has already found the app's button, so this
    // can't be the initial state.
    await expect.poll(() => newTab.url()).toBe('about:blank');
  });
});

it('English names of regions load at the start, before any page needs them', async () => {
  const { page } = await signedInPhone({ language: 'en' });
  await waitForPrefetch(page, 'englishNames');
});

it('if the app’s code fails to load, the app says so and offers a retry', async () => {
  const { page, restart, allowErrors } = await newPhone();
  await page.getByTestId('consent').waitFor();
  const code = /start-.*\.js/;
  allowErrors(/ERR_FAILED|Failed to fetch/);
  await page.context().route(code, (request) => request.abort());
  await restart();
  const retry = page.getByText(zh.retry);
  await retry.waitFor();
  // Without this, the retry would be aborted too.
  await page.context().unroute(code);
  await retry.click();
  await page.getByTestId('consent').waitFor();
});

it('on an insecure address, the app explains how to open it on localhost', async () => {
  const { page, restart } = await newPhone();
  // Init scripts run before the page's own scripts on each load, so the app already sees the
  // changed value when it starts.
  await page.addInitScript(() => Object.defineProperty(window, 'isSecureContext', { value: false }));
  await restart();
  await page.getByText('adb reverse').waitFor();
});

it('the app asks the user to update a browser that is too old', async () => {
  const { page, restart } = await newPhone();
  await page.addInitScript(() => Reflect.deleteProperty(AbortSignal, 'any'));
  await restart();
  await page.getByText('This browser is too old for Quon.').waitFor();
});

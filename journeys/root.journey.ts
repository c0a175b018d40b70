/*
 * Checks the frame around the app's pages: tabs, panels, the drawer, the splash ad, the theme, and
 * links that arrive from outside. Each test works on a phone of its own from signedInPhone, with
 * options or an account passed in where needed. Many steps wait for an element to appear or vanish
 * before the next press of the back button, because the result depends on what is on top at that
 * moment. The translation tests run simulateTranslation in the page first.
 */
import { createClient } from '@connectrpc/connect';
import type { Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import { Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import zh from '@/app/texts/zh.json';
import { gateway, newUser } from './support/backEnd';
import { openLink } from './support/openLink';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';
import { simulateTranslation } from './support/simulateTranslation';

it('a tab keeps its page when the user switches to another tab and back', async () => {
  const { page } = await signedInPhone();
  const home = page.getByTestId('root_tab_map');
  // The mark lives on the element itself, so it would be lost if the tab were rendered anew on
  // return.
  await home.evaluate((tab) => tab.setAttribute('data-kept', 'true'));
  await page.getByTestId('tab_post').click();
  // Without this wait, the way back could start before the tab was ever hidden.
  await home.waitFor({ state: 'hidden' });
  await page.getByTestId('tab_map').click();
  await home.waitFor();
  expect(await home.getAttribute('data-kept')).toBe('true');
});

it('the user can switch tabs while the current page is still scrolling', async () => {
  const { author } = await newPost('早', 18);
  const { page } = await signedInPhone({}, author);
  await page.getByTestId('tab_me').click();
  const me = page.getByTestId('root_tab_me');
  await me.getByText('早').waitFor();
  await me.locator('[data-scroller]').evaluate(async (scroller) => {
    // The smooth scroll goes to 400 px, and the loop below ends as soon as 100 px are reached. The
    // click therefore comes with most of the way still ahead.
    scroller.scrollTo({ top: 400, behavior: 'smooth' });
    // Click in the page, because a tap by Playwright could come only after the scroll has ended.
    while (scroller.scrollTop < 100) await new Promise((resolve) => setTimeout(resolve, 5));
    document.querySelector<HTMLElement>('[data-testid="tab_map"]')!.click();
  });
  await page.getByTestId('root_tab_map').waitFor();
});

it('the back button closes an open settings panel before it closes the app', async () => {
  const { page } = await signedInPhone();
  await page.getByTestId('tab_chat').tap();
  await page.getByTestId('root_tab_chat').getByRole('button', { name: zh.settings, exact: true }).tap();
  const panel = page.getByTestId('setting');
  await panel.waitFor();
  // Puts a full page above the panel. The first press of the back button must bring the panel
  // back, and the second must close it.
  await openLink(page, '/me_setting_index');
  await panel.waitFor({ state: 'hidden' });
  await page.goBack();
  await panel.waitFor();
  await page.waitForTimeout(400);
  await page.goBack();
  await panel.waitFor({ state: 'hidden' });
  // The panel has to use up that press. A toast would suggest that it reached the app behind the
  // panel.
  expect(await page.getByTestId('toast').count()).toBe(0);
});

describe('while the browser translates the page', () => {
  async function openTranslated() {
    const { page } = await signedInPhone();
    // The function runs inside the page and after the login, so the app has already rendered texts
    // when the translation starts.
    await page.evaluate(simulateTranslation);
    return page;
  }

  async function openPublishPage(page: Page) {
    await page.getByTestId('tab_post').tap();
    await page.getByRole('button', { name: zh.publish }).tap();
    return page.getByTestId('publish');
  }

  it('the user can still switch tabs and change who can see a new post', async () => {
    const page = await openTranslated();
    for (const view of ['near', 'map']) {
      const label = page.getByTestId(`home_${view}`);
      await label.tap();
      // Polled, because the app may update the selection a moment after the tap.
      await expect.poll(() => label.getAttribute('aria-selected')).toBe('true');
    }
    const publish = await openPublishPage(page);
    await publish.getByText(zh.visibleToAll).tap();
    await page.getByTestId('action_sheet').getByText(zh.onlyMe).tap();
    await publish.getByText(zh.visibleToMe).waitFor();
  });

  it('the text that the user types isn’t translated', async () => {
    const page = await openTranslated();
    const field = (await openPublishPage(page)).getByTestId('publish_text');
    await field.tap();
    await page.keyboard.type('hello');
    // The simulated translation turns texts into capitals, as the next test shows, so lower case
    // proves that the field was left alone.
    expect(await field.innerText()).toBe('hello');
  });

  it('the app can still change and remove texts that the browser has translated', async () => {
    const page = await openTranslated();
    const translated = await page.evaluate(async () => {
      const paragraph = document.body.appendChild(document.createElement('p'));
      const [removed, changed] = ['gone ', 'old '].map((text) =>
        paragraph.appendChild(document.createTextNode(text)),
      );
      // Gives the simulated translation a frame to replace the two texts. The calls that follow
      // still use the original nodes, as an app does that keeps references to them.
      await new Promise(requestAnimationFrame);
      paragraph.removeChild(removed!);
      paragraph.insertBefore(document.createTextNode('before '), changed!);
      changed!.nodeValue = 'new';
      // After another frame, the inserted and the changed text must both be translated, and "gone
      // " must have left no trace.
      await new Promise(requestAnimationFrame);
      return paragraph.textContent;
    });
    expect(translated).toBe('BEFORE NEW');
  });
});

it('the splash ad disappears by itself', async () => {
  const { page } = await signedInPhone({ showsSplashAd: true }, await newUser());
  const ad = page.getByTestId('splash_ad');
  // The ad must be seen first, because waiting for its removal would succeed at once if it had
  // never appeared.
  await ad.waitFor();
  await ad.waitFor({ state: 'detached' });
});

it('the splash ad disappears at once when the user skips it', async () => {
  const { page } = await signedInPhone({ showsSplashAd: true }, await newUser());
  const ad = page.getByTestId('splash_ad');
  await ad.getByRole('button', { name: zh.skip }).tap();
  // Without the tap on "Skip", the ad would cover the tabs for three seconds.
  await page.getByTestId('tab_post').tap({ timeout: 1500 });
});

it('the app switches between light and dark colors when the phone does', async () => {
  const { page, screenshot } = await signedInPhone({ language: 'en' });
  const theme = () => page.evaluate(() => document.documentElement.dataset.theme);
  expect(await theme()).toBe('light');
  // Changes the preferred color scheme while the app is running, so it has to react without a
  // reload.
  await page.emulateMedia({ colorScheme: 'dark' });
  await expect.poll(theme).toBe('dark');
  await screenshot('root-dark');
  await page.emulateMedia({ colorScheme: 'light' });
  await expect.poll(theme).toBe('light');
});

it('the back button closes an open drawer first, and asks before it leaves the app', async () => {
  const { page } = await signedInPhone();
  const app = page.url();
  // Unlike page.goBack, this doesn't wait for a navigation, so each press is followed by a check
  // of its own.
  const back = () => page.evaluate(() => history.back());
  await page.getByTestId('tab_me').click();
  await page.getByRole('button', { name: zh.more }).last().click();
  const drawer = page.getByTestId('slider');
  const drawerWidth = 299;
  await expect.poll(async () => (await drawer.boundingBox())?.x).toBe(0);
  await back();
  // The closed drawer stays in the page, one drawer width to the left of the screen. With a width
  // of 299 px its x goes from 0 to -299.
  await expect.poll(async () => (await drawer.boundingBox())?.x).toBe(-drawerWidth);
  await back();
  await page.getByText(zh.backAgainToExit).waitFor();
  await back();
  // The third press may close the page or lead to another address. The poll yields true in the
  // first case and the new address in the second, and both differ from the app's address.
  await expect.poll(() => page.isClosed() || page.url()).not.toBe(app);
});

it('the greeting in the drawer matches the time of day', async () => {
  const { page } = await signedInPhone();
  await page.getByTestId('tab_me').click();
  for (const [hour, greeting] of [
    [22, zh.greetingEvening],
    [8, zh.greetingMorning],
  ] as const) {
    // Only the date is frozen, while timers go on, so the drawer can still open. It is opened anew
    // for each hour, and 22 must give the evening greeting, 8 the morning one.
    await page.clock.setFixedTime(new Date(2030, 0, 1, hour));
    await page.getByRole('button', { name: zh.more }).last().click();
    await page.getByTestId('slider').getByText(greeting).waitFor();
    // Closes the drawer, so that the button behind it can be tapped in the next round.
    await page.evaluate(() => history.back());
  }
});

it('a page that was opened by a link closes at the first press of the back button', async () => {
  const { page } = await signedInPhone();
  // The first link leads to no page. It must not leave a step in the history either, or the single
  // press below would be spent on it and the post would stay.
  for (const link of ['quonapp://nothing', 'quonapp://post?id=12']) await openLink(page, link);
  const post = page.getByTestId('post_image');
  await post.waitFor();
  await page.evaluate(() => history.back());
  await post.waitFor({ state: 'detached' });
});

it('opening a link to deleted content shows “unavailable” without a retry button', async () => {
  const { page } = await signedInPhone();
  const messages = {
    post: zh.postGone,
    'post/video': zh.postGone,
    user: zh.userUnavailable,
    club: zh.placeOffline,
    spotilight: zh.nothingHere,
  };
  for (const [kind, message] of Object.entries(messages)) {
    await openLink(page, `quonapp://${kind}?id=987654`);
    await page.getByText(message).last().waitFor();
    // Counted once the message is visible, since a page that is still loading would have no retry
    // button either.
    expect(await page.getByText(zh.retry).count()).toBe(0);
    await page.evaluate(() => history.back());
    // The first two kinds share one message. Without this wait, the second round could mistake the
    // message of the first for its own.
    await page.getByText(message).waitFor({ state: 'detached' });
  }
});

it('the app asks before a website opens a profile, because the owner will see the visit', async () => {
  const { userId, token } = await newUser();
  const { page } = await signedInPhone();
  // A website can pass the link on in two forms: complete in the fragment, or without its scheme
  // in the extMsg parameter. Both must lead to the same question.
  for (const address of [`/#quonapp://user?id=${userId}`, `/?extMsg=user?id=${userId}`]) {
    await page.evaluate((text) => location.assign(text), address);
    const dialog = page.getByTestId('confirm_dialog');
    await dialog.getByText(zh.openLinkHint).waitFor();
    await dialog.getByText(zh.cancel).tap();
    await dialog.waitFor({ state: 'detached' });
  }
  const headers = { Authorization: `Bearer ${token}` };
  // Asks the server as the owner of the profile. Its list of visitors must be empty, which shows
  // that the app didn't load the profile behind the dialog and count a visit.
  const { list: visitors } = await createClient(Visit, gateway()).getVisitorList({ last: 0 }, { headers });
  expect(visitors).toEqual([]);
  expect(await page.getByTestId('user_home').count()).toBe(0);
});

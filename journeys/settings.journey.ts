/*
 * Walks through the settings: appearance, language, teen mode, privacy, notifications, and changes
 * to the account. Pages are often opened directly by their path with openLink, and row, choice and
 * buttonOn find the controls there by their exact labels. Tests that change a phone number or
 * password, or delete the account, create the account first because they need its credentials.
 * They then call logOut on the settings page and logIn with the new or old credentials, so the
 * server has the last word on whether the change took effect.
 */
import type { Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { newPhoneNumber, newUser } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { openLink } from './support/openLink';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';

/**
 * Searches the whole page, and Playwright refuses to act on a locator that matches several
 * elements. It therefore suits labels that occur once; buttonOn serves the others.
 */
const row = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const choice = (page: Page, name: string) => page.getByRole('radio', { name, exact: true });
const back = (page: Page) => page.evaluate(() => history.back());
/**
 * Finds a button on one page only, because the drawer and the pages behind it have rows with the same names.
 */
const buttonOn = (page: Page, testId: string, name: string) =>
  page.getByTestId(testId).getByRole('button', { name, exact: true });

it('the line under the top bar disappears when the window grows and the page no longer scrolls', async () => {
  const { page } = await signedInPhone();
  // At this height the list is longer than the window and can scroll. At 1400 px it fits, so its
  // scroll position returns to the top without any action by the user.
  await page.setViewportSize({ width: 375, height: 400 });
  await openLink(page, '/me_setting_index');
  const settings = page.getByTestId('setting_index');
  // Returns the attribute as text, so it must be compared with 'true' and 'false' as strings.
  const hasLine = () => settings.locator('[data-divider]').getAttribute('data-divider');
  await settings.locator('[data-scroller]').evaluate((list) => list.scrollTo(0, 100));
  await expect.poll(hasLine).toBe('true');
  await page.setViewportSize({ width: 375, height: 1400 });
  await expect.poll(hasLine).toBe('false');
});

it('no line appears under the top bar when the user scrolls only a text field on the page', async () => {
  const { page } = await signedInPhone();
  await openLink(page, '/me_setting_delete');
  const reasons = page.getByTestId('setting_delete');
  await reasons.getByRole('radio').last().click();
  const field = reasons.getByRole('textbox');
  // Twenty lines overflow the text field, so it can scroll by itself while the page stays where it
  // is.
  await field.fill('搬家\n'.repeat(20));
  await field.evaluate((element) => element.scrollTo(0, 100));
  // The bar reacts to scrolling after 100 ms.
  await page.waitForTimeout(300);
  // Read once after the pause, because a poll would succeed at once and miss a line that appears
  // later.
  expect(await reasons.locator('[data-divider]').getAttribute('data-divider')).toBe('false');
});

it('a new theme and language apply to all open pages, and survive a restart', async () => {
  const { author } = await newPost('早');
  const { page, restart, screenshot } = await signedInPhone({}, author);
  await page.getByTestId('tab_me').tap();
  // This list stays open behind the settings. Its time label is checked again at the end, to prove
  // that a page opened earlier follows the new language too.
  const ownPosts = page.getByTestId('me_post');
  // The post is so new that its label may say "just now" or give minutes. Removing the placeholder
  // leaves the fixed part of the text, which matches whatever the number is.
  await ownPosts
    .getByText(zh.justNow)
    .or(ownPosts.getByText(zh.minutesAgo.replace('@x', '')))
    .waitFor();
  await openLink(page, '/me_setting_index');
  await buttonOn(page, 'setting_index', zh.themeSettings).click();
  await choice(page, zh.darkMode).click();
  await expect.poll(() => page.evaluate(() => document.documentElement.dataset.theme)).toBe('dark');
  await back(page);
  await buttonOn(page, 'setting_index', zh.languageSettings).click();
  await choice(page, 'English').click();
  await page.getByText('System Default').waitFor();
  await screenshot('language');
  await back(page);
  // The page behind the language page must have changed too, so its row is looked up by the
  // English label.
  await expectVisible(row(page, 'Chat Font Size'));
  await back(page);
  await expectVisible(page.getByTestId('tab_post').getByText('Posts'));
  // The server sends this text in the new language.
  await ownPosts.getByText(/Now|min/).waitFor();

  // Nothing is chosen again after this, so both the language and the theme must come from what was
  // saved before.
  await restart();
  await page.getByTestId('tab_post').getByText('Posts').waitFor();
  expect(await page.evaluate(() => document.documentElement.dataset.theme)).toBe('dark');
});

describe('teen mode', () => {
  const PIN = '7391';

  /** Turns teen mode on. The user first types another PIN, and corrects it before submitting it. */
  async function startInTeenMode() {
    const { page, restart, screenshot } = await signedInPhone();
    await openLink(page, '/me_setting_young');
    await page.getByText(zh.teenModeTurnOn).click();
    const pin = page.getByRole('textbox');
    await pin.pressSequentially('5028');
    // Selects the digits typed so far, so the next ones replace them. If they were added instead,
    // the PIN would not be the one that the later tests enter.
    await pin.press('Control+a');
    await pin.pressSequentially(PIN);
    await screenshot('teen-mode-pin');
    await page.getByText(zh.teenModeTurnOn).click();
    const lockedApp = page.getByTestId('teen_mode');
    await lockedApp.waitFor();
    return { page, restart, pin, lockedApp };
  }

  it('still blocks posts and links after a restart', async () => {
    const { page, restart, lockedApp } = await startInTeenMode();
    await restart();
    await lockedApp.waitFor();
    // Two ways lead to a locked page, a tab and a link from outside, and both must end in the same
    // dialog.
    for (const openLockedPage of [
      () => page.getByTestId('tab_post').click(),
      () => openLink(page, 'quonapp://post?id=12'),
    ]) {
      await openLockedPage();
      await page.getByText(zh.teenModeUnavailable).waitFor();
      await page.getByText(zh.ok).click();
      // The next round looks for the same text, so the old dialog has to be gone first.
      await page.getByTestId('tip_dialog').waitFor({ state: 'detached' });
    }
  });

  it('lets the user open the settings, and log out there', async () => {
    const { page, lockedApp } = await startInTeenMode();
    // This opens the settings page that logOut expects.
    await lockedApp.getByText(zh.settings, { exact: true }).click();
    await logOut(page);
    await page.getByTestId('login_main').waitFor();
  });

  it('ends when the user enters the right PIN after a wrong one', async () => {
    const { page, pin, lockedApp } = await startInTeenMode();
    await lockedApp.getByText(zh.teenModeTurnOff).click();
    await pin.pressSequentially('0000');
    await buttonOn(page, 'setting_young', zh.teenModeTurnOff).click();
    await page.getByText(zh.teenModeWrongPassword).waitFor();
    // After a wrong PIN, users tap the first digit to start over.
    await pin.tap({ position: { x: 5, y: 20 } });
    // Backspace deletes what is left of the caret. Four presses can clear "0000" only if the caret
    // ends up behind the last digit, although the tap was at the left edge. Otherwise old digits
    // would remain next to the right PIN.
    for (let digit = 0; digit < PIN.length; digit++) await page.keyboard.press('Backspace');
    await page.keyboard.type(PIN);
    await buttonOn(page, 'setting_young', zh.teenModeTurnOff).click();
    await lockedApp.waitFor({ state: 'detached' });
    // The posts were blocked in teen mode, so reaching them shows that the lock has really ended.
    await page.getByTestId('tab_post').click();
    await page.getByText(zh.hotPosts).waitFor();
  });
});

it('the app logs no error if the user changes the theme again before the first cross-fade begins', async () => {
  const { page } = await signedInPhone();
  await openLink(page, '/me_setting_theme');
  await page.getByRole('radio').first().waitFor();
  // The three clicks happen in one go inside the page, which leaves no time for a cross-fade to
  // begin between them. The first radio button is skipped, and the last click decides, so the
  // theme must end up dark.
  await page.getByRole('radio').evaluateAll(([, light, dark]) => {
    for (const choice of [dark, light, dark]) (choice as HTMLElement).click();
  });
  await expect.poll(() => page.evaluate(() => document.documentElement.dataset.theme)).toBe('dark');
});

it('a privacy setting that the user changes on one device is updated on their other device', async () => {
  const account = await newUser();
  // Logs the same account in on another phone and opens the privacy page there. The switch is
  // disabled at first, and a tap before it is enabled would have no effect.
  const open = async () => {
    const { page } = await signedInPhone({}, account);
    await openLink(page, '/me_setting_privacy');
    const hidden = page.getByRole('switch').first();
    await expect.poll(() => hidden.isEnabled()).toBe(true);
    return { page, hidden, isOn: () => hidden.getAttribute('aria-checked') };
  };
  const first = await open();
  const second = await open();
  await second.hidden.tap();
  await expect.poll(second.isOn).toBe('true');
  // The change must not have reached the first device yet, or the check after reconnecting would
  // prove nothing.
  expect(await first.isOn()).toBe('false');
  // The second login has disconnected the first device. A dialog there offers to connect it again.
  await first.page.getByTestId('confirm_dialog').getByRole('button', { name: zh.confirm }).tap();
  // The page isn't reloaded here, so the new value has to arrive through the restored connection.
  // That can take longer than the default time of a poll.
  await expect.poll(first.isOn, { timeout: 10_000 }).toBe('true');
});

/**
 * Expects the login page and returns right after the last click, without waiting for the outcome.
 * Callers wait for the main page or for an error, depending on what they test.
 */
async function logIn(page: Page, phone: string, password: string) {
  await page.getByTestId('login_main').waitFor();
  await page.getByRole('checkbox').click();
  await page.getByRole('button', { name: zh.loginWithPassword }).click();
  await page.getByPlaceholder(zh.enterPhone).fill(phone);
  await page.getByPlaceholder(zh.enterPassword).fill(password);
  await page.getByRole('button', { name: zh.logIn, exact: true }).click();
}

/** Logs out on the settings page, which must be open. */
async function logOut(page: Page) {
  await buttonOn(page, 'setting_index', zh.logOut).click();
  // The dialog's button has the same label as the one on the page, so it is looked up inside the
  // dialog.
  await page.getByTestId('confirm_dialog').getByRole('button', { name: zh.logOut }).click();
}

it('the notification settings explain how to allow notifications if the browser blocks them', async () => {
  const { page } = await signedInPhone();
  // The permission can't be set by plain assignment, so the property is redefined on the
  // constructor. This has to happen before the settings page opens and reads it.
  await page.evaluate(() => Object.defineProperty(Notification, 'permission', { value: 'denied' }));
  await openLink(page, '/me_setting_notify');
  await buttonOn(page, 'setting_notify', zh.notificationsBlocked).click();
  await page.getByText('浏览器的网站设置').waitFor();
});

it('a user can change the phone number and log in with the new one', async () => {
  const account = await newUser();
  const { page } = await signedInPhone({}, account);
  await page.getByTestId('tab_me').click();
  await page.getByRole('button', { name: zh.more }).click();
  await buttonOn(page, 'slider', zh.security).click();
  await row(page, zh.changePhone).click();
  const phoneField = page.getByPlaceholder(zh.enterPhone);
  const newNumber = newPhoneNumber();
  // The app asks for the current number first. Entering the new one here must be refused, and only
  // the account's own number leads on.
  await phoneField.fill(newNumber);
  await row(page, zh.next).click();
  await page.getByText(zh.wrongCurrentPhone).waitFor();
  await phoneField.fill(account.phone);
  await row(page, zh.next).click();

  // The field on the next page is found by the same placeholder. Without this wait, the new number
  // could be typed into the field of the previous step.
  await page.getByText(zh.verifyNewPhone).waitFor();
  await phoneField.fill(newNumber);
  await page.getByText(zh.getCode).click();
  // The test types no code. It clicks the banner with the message and then submits.
  await page.getByTestId('sms_banner').click();
  await buttonOn(page, 'setting_new_phone', zh.submit).click();
  // The number is shown with its middle hidden: 12345678901 would appear as 123****8901.
  await page.getByText(`${newNumber.slice(0, 3)}****${newNumber.slice(7)}`).waitFor();

  await openLink(page, '/me_setting_index');
  await logOut(page);
  await logIn(page, newNumber, account.password);
  await page.getByTestId('main').waitFor();
});

it('a user can change the password and log in with the new one', async () => {
  const account = await newUser();
  const newPassword = 'moon-2027';
  const { page } = await signedInPhone({}, account);
  await openLink(page, '/me_setting_account');
  await row(page, zh.changePassword).click();
  const currentPassword = page.getByPlaceholder(zh.currentPassword);
  await currentPassword.fill('not-mine');
  // Placeholders match on a part of the text by default. The exact match keeps this from also
  // finding a longer placeholder that contains the same words.
  await page.getByPlaceholder(zh.newPassword, { exact: true }).fill(newPassword);
  await page.getByPlaceholder(zh.repeatNewPassword).fill(newPassword);
  await buttonOn(page, 'setting_password', zh.submit).click();
  const wrongPassword = '密码错误';
  await page.getByText(wrongPassword).waitFor();
  expect(await currentPassword.getAttribute('aria-invalid')).toBe('true');
  // Only the wrong field is corrected. The new password must still be in the other two fields, or
  // the second submit would fail.
  await currentPassword.fill(account.password);
  await buttonOn(page, 'setting_password', zh.submit).click();
  // The page closes when the change has succeeded. Logging out earlier could cut the request off.
  await page.getByTestId('setting_password').waitFor({ state: 'detached' });

  await openLink(page, '/me_setting_index');
  await logOut(page);
  await logIn(page, account.phone, newPassword);
  await page.getByTestId('main').waitFor();
});

it('a user can delete the account after a countdown, and can’t log in again', async () => {
  const account = await newUser();
  const { page, screenshot } = await signedInPhone({}, account);
  await openLink(page, '/me_setting_account');
  await row(page, zh.deleteAccount).click();
  await row(page, zh.deleteAccountAnyway).click();
  await choice(page, zh.leaveReasonRelationship).click();
  await buttonOn(page, 'setting_delete', zh.next).click();
  await page.clock.install();
  // The bracket after the label belongs to the countdown, so this text is there only while the
  // button is still counting.
  await page.getByText(`${zh.deleteAccountRequest}（`).waitFor();
  await page.clock.fastForward(30_000);
  // The label must match exactly here, so the button is found only after the countdown has gone
  // from it. Moving the page's clock forward by 30 seconds spares the test the real wait.
  await row(page, zh.deleteAccountRequest).click();
  await screenshot('delete-last-warning');
  await row(page, zh.deleteAccountConfirm).click();
  await page.getByTestId('confirm_dialog').getByText(zh.confirm).click();
  await page.getByTestId('login_main').waitFor();
  await page.getByText(zh.accountDeleted).waitFor();
  // The notice has to be closed before the login form can be used.
  await page.getByText(zh.gotIt).click();
  // The same phone number and password worked before the deletion, so the rejection that follows
  // can only come from the deleted account.
  await logIn(page, account.phone, account.password);
  const wrongPhoneOrPassword = '手机号或密码错误';
  await page.getByText(wrongPhoneOrPassword).waitFor();
});

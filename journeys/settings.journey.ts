import type { Page } from 'playwright-core';
import { describe, expect, it } from 'vitest';
import { newPhoneNumber, newUser } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { openLink } from './support/openLink';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';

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
  await page.setViewportSize({ width: 375, height: 400 });
  await openLink(page, '/me_setting_index');
  const settings = page.getByTestId('setting_index');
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
  await field.fill('搬家\n'.repeat(20));
  await field.evaluate((element) => element.scrollTo(0, 100));
  // The bar reacts to scrolling after 100 ms.
  await page.waitForTimeout(300);
  expect(await reasons.locator('[data-divider]').getAttribute('data-divider')).toBe('false');
});

it('a new theme and language apply to all open pages, and survive a restart', async () => {
  const { author } = await newPost('语言');
  const { page, restart, screenshot } = await signedInPhone({}, author);
  await page.getByTestId('tab_me').tap();
  const ownPosts = page.getByTestId('me_post');
  await ownPosts.getByText(/刚刚|分钟前/).waitFor();
  await openLink(page, '/me_setting_index');
  await buttonOn(page, 'setting_index', '主题设置').click();
  await choice(page, '深色模式').click();
  await expect.poll(() => page.evaluate(() => document.documentElement.dataset.theme)).toBe('dark');
  await back(page);
  await buttonOn(page, 'setting_index', '语言设置').click();
  await choice(page, 'English').click();
  await page.getByText('System Default').waitFor();
  await screenshot('language');
  await back(page);
  await expectVisible(row(page, 'Chat Font Size'));
  await back(page);
  await expectVisible(page.getByTestId('tab_post').getByText('Posts'));
  // The server sends this text in the new language.
  await ownPosts.getByText(/Just\sNow|min\sago/).waitFor();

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
    await page.getByText('开启青少年模式').click();
    const pin = page.getByRole('textbox');
    await pin.pressSequentially('5028');
    await pin.press('Control+a');
    await pin.pressSequentially(PIN);
    await screenshot('teen-mode-pin');
    await page.getByText('开启青少年模式').click();
    const lockedApp = page.getByTestId('teen_mode');
    await lockedApp.waitFor();
    return { page, restart, pin, lockedApp };
  }

  it('still blocks posts and links after a restart', async () => {
    const { page, restart, lockedApp } = await startInTeenMode();
    await restart();
    await lockedApp.waitFor();
    for (const openLockedPage of [
      () => page.getByTestId('tab_post').click(),
      () => openLink(page, 'quonapp://post?id=12'),
    ]) {
      await openLockedPage();
      await page.getByText('青少年模式下无法使用').waitFor();
      await page.getByText('确定').click();
      await page.getByTestId('tip_dialog').waitFor({ state: 'detached' });
    }
  });

  it('lets the user open the settings, and log out there', async () => {
    const { page, lockedApp } = await startInTeenMode();
    await lockedApp.getByText('设置', { exact: true }).click();
    await logOut(page);
    await page.getByTestId('login_main').waitFor();
  });

  it('ends when the user enters the right PIN after a wrong one', async () => {
    const { page, pin, lockedApp } = await startInTeenMode();
    await lockedApp.getByText('关闭青少年模式').click();
    await pin.pressSequentially('0000');
    await buttonOn(page, 'setting_young', '关闭青少年模式').click();
    await page.getByText('密码错误').waitFor();
    // After a wrong PIN, users tap the first digit to start over.
    await pin.tap({ position: { x: 5, y: 20 } });
    for (let digit = 0; digit < PIN.length; digit++) await page.keyboard.press('Backspace');
    await page.keyboard.type(PIN);
    await buttonOn(page, 'setting_young', '关闭青少年模式').click();
    await lockedApp.waitFor({ state: 'detached' });
    await page.getByTestId('tab_post').click();
    await page.getByText('热门').waitFor();
  });
});

it('the app logs no error if the user changes the theme again before the first cross-fade begins', async () => {
  const { page } = await signedInPhone();
  await openLink(page, '/me_setting_theme');
  await page.getByRole('radio').first().waitFor();
  await page.getByRole('radio').evaluateAll(([, light, dark]) => {
    for (const choice of [dark, light, dark]) (choice as HTMLElement).click();
  });
  await expect.poll(() => page.evaluate(() => document.documentElement.dataset.theme)).toBe('dark');
});

it('a privacy setting that the user changes on one device is updated on their other device', async () => {
  const account = await newUser();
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
  expect(await first.isOn()).toBe('false');
  // The second login has disconnected the first device. A dialog there offers to connect it again.
  await first.page.getByTestId('confirm_dialog').getByRole('button', { name: '确认' }).tap();
  await expect.poll(first.isOn, { timeout: 10_000 }).toBe('true');
});

async function logIn(page: Page, phone: string, password: string) {
  await page.getByTestId('login_main').waitFor();
  await page.getByRole('checkbox').click();
  await page.getByRole('button', { name: '密码登录' }).click();
  await page.getByPlaceholder('请输入手机号').fill(phone);
  await page.getByPlaceholder('请输入密码').fill(password);
  await page.getByRole('button', { name: '登录', exact: true }).click();
}

/** Logs out on the settings page, which must be open. */
async function logOut(page: Page) {
  await buttonOn(page, 'setting_index', '退出登录').click();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: '退出登录' }).click();
}

it('a user can change the phone number and log in with the new one', async () => {
  const account = await newUser();
  const { page } = await signedInPhone({}, account);
  await page.getByTestId('tab_me').click();
  await page.getByRole('button', { name: '更多' }).click();
  await buttonOn(page, 'slider', '账号安全').click();
  await row(page, '更换手机号').click();
  const phoneField = page.getByPlaceholder('请输入手机号');
  const newNumber = newPhoneNumber();
  await phoneField.fill(newNumber);
  await row(page, '下一步').click();
  await page.getByText('当前手机号错误').waitFor();
  await phoneField.fill(account.phone);
  await row(page, '下一步').click();

  await page.getByText('验证新手机号').waitFor();
  await phoneField.fill(newNumber);
  await page.getByText('获取验证码').click();
  await page.getByTestId('sms_banner').click();
  await buttonOn(page, 'setting_new_phone', '提交').click();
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
  await row(page, '修改密码').click();
  const currentPassword = page.getByPlaceholder('当前密码');
  await currentPassword.fill('not-mine');
  await page.getByPlaceholder('新密码', { exact: true }).fill(newPassword);
  await page.getByPlaceholder('确认新密码').fill(newPassword);
  await buttonOn(page, 'setting_password', '提交').click();
  await page.getByText('密码错误').waitFor();
  expect(await currentPassword.getAttribute('aria-invalid')).toBe('true');
  await currentPassword.fill(account.password);
  await buttonOn(page, 'setting_password', '提交').click();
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
  await row(page, '注销当前账号').click();
  await row(page, '仍要注销').click();
  await choice(page, '脱单成功').click();
  await buttonOn(page, 'setting_delete', '下一步').click();
  await page.clock.install();
  await page.getByText('申请注销账号（').waitFor();
  await page.clock.fastForward(30_000);
  await row(page, '申请注销账号').click();
  await screenshot('delete-last-warning');
  await row(page, '确认注销').click();
  await page.getByTestId('confirm_dialog').getByText('确认').click();
  await page.getByTestId('login_main').waitFor();
  await page.getByText('账号已注销').waitFor();
  await page.getByText('知道了').click();
  await logIn(page, account.phone, account.password);
  await page.getByText('手机号或密码错误').waitFor();
});

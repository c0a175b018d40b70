import type { Page } from 'playwright-core';
import { describe, expect, inject, it } from 'vitest';
import { control, newPhoneNumber, newUser } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { newPhone } from './support/phone';
import { parseRpcRequest } from './support/rpc';
import { signedInPhone } from './support/signIn';

/** Opens the login page and accepts the terms. */
async function openLogin(options?: Parameters<typeof newPhone>[0]) {
  const opened = await newPhone(options);
  await opened.page.getByText('同意并继续').click();
  await opened.page.getByRole('checkbox').click();
  return opened;
}

async function enterCode(page: Page, number: string): Promise<void> {
  await page.getByPlaceholder('请输入手机号').fill(number);
  await page.getByText('获取验证码').dblclick();
  const message = page.getByTestId('sms_banner');
  await expectVisible(message);
  const [code] = (await message.innerText()).match(/\d{4}/)!;
  await message.click();
  expect(await page.getByPlaceholder('请输入验证码').inputValue()).toBe(code);
}

async function enterPassword(page: Page, number: string, password: string): Promise<void> {
  await page.getByRole('button', { name: '密码登录' }).click();
  const field = page.getByPlaceholder('请输入手机号');
  await field.fill(number);
  // The keyboard's Enter key moves the focus to the next field.
  await field.press('Enter');
  await page.keyboard.type(password);
}

const back = (page: Page) => page.evaluate(() => history.back());
const logIn = (page: Page) => page.getByRole('button', { name: '登录', exact: true });

it('a new user signs up with an SMS code despite double taps, and can then log in with the password', async () => {
  const number = newPhoneNumber();
  const { page, restart, screenshot } = await openLogin();
  await page.getByRole('button', { name: '手机号登录' }).dblclick();
  await page.getByText('其他手机号登录').click();
  await enterCode(page, number);
  await logIn(page).dblclick();

  await page.getByPlaceholder('请输入密码').fill('secret-1');
  await page.getByPlaceholder('请再次输入密码').fill('secret-1');
  await page.getByText('下一步').dblclick();

  const profile = page.getByTestId('init_profile');
  await profile.waitFor();
  await restart();
  await profile.getByText('选择你的生日').waitFor();
  await back(page);
  await page.getByTestId('confirm_dialog').getByText('取消').click();
  await profile.getByText('选择你的生日').dblclick();
  await page.getByTestId('birthday').getByText('确定').click();
  const done = profile.getByText('开启你的Quon之旅');
  await done.click();
  await page.getByText('昵称格式不正确').waitFor();
  await profile.getByRole('button', { name: '取一个独特的昵称吧！' }).click();
  await screenshot('first-profile');
  await done.dblclick();
  await page.getByTestId('main').waitFor();

  const { page: nextPhone } = await openLogin();
  await enterPassword(nextPhone, number, 'secret-1');
  await logIn(nextPhone).dblclick();
  await nextPhone.getByTestId('main').waitFor();
});

it('a WeChat user adds a phone number at the first login, and later logs in with WeChat alone', async () => {
  const { phone: number, userId } = await newUser();
  const { page, restart } = await openLogin();
  const wechat = page.getByRole('button', { name: '微信' });
  await wechat.dblclick();
  await page.getByText('拒绝').click();
  await page.getByText('已取消').waitFor();
  await wechat.click();
  await page.getByText('允许').dblclick();
  await page.getByTestId('login_bind').waitFor();
  await enterCode(page, number);
  await page.getByText('下一步').dblclick();
  await page.getByTestId('main').waitFor();

  await control('expire', { userId });
  await restart();
  await page.getByText('知道了').click();
  await page.getByRole('checkbox').click();
  await wechat.click();
  await page.getByText('允许').click();
  await page.getByTestId('main').waitFor();
});

it('the back button returns to the login page from every page and vendor screen before the login', async () => {
  const { page } = await openLogin();
  const login = page.getByTestId('login_main');
  const vendorScreenButtons = { 微信: '允许', QQ: '允许', 手机号登录: '同意并继续' };
  for (const [loginButton, vendorButton] of Object.entries(vendorScreenButtons)) {
    await page.getByRole('button', { name: loginButton }).click();
    const screen = page.getByTestId('vendor_screen');
    await expectVisible(screen.getByText(vendorButton));
    await back(page);
    await screen.waitFor({ state: 'detached' });
  }
  await page.getByRole('button', { name: 'QQ' }).click();
  // The app would ignore an immediate click as the second half of a double tap.
  await page.waitForTimeout(300);
  await page.getByText('允许').click();
  await page.getByTestId('login_bind').waitFor();
  await back(page);
  await page.getByRole('button', { name: '密码登录' }).click();
  await page.getByTestId('login_mobile').waitFor();
  await back(page);
  await page.getByTestId('login_mobile').waitFor({ state: 'detached' });
  await login.getByRole('checkbox').click();
  await page.getByRole('button', { name: '密码登录' }).click();
  await page.getByTestId('agree_term').waitFor();
  await back(page);
  await page.getByTestId('agree_term').waitFor({ state: 'detached' });
  expect(await login.isVisible()).toBe(true);
});

it('without WeChat and a SIM card, the login page hides WeChat, and logging in by phone needs an SMS code', async () => {
  const { page } = await openLogin({ address: `${inject('appAddress')}/?without=wechat,sim` });
  await page.getByRole('button', { name: 'QQ' }).waitFor();
  expect(await page.getByRole('button', { name: '微信' }).count()).toBe(0);
  await page.getByRole('button', { name: '手机号登录' }).click();
  await page.getByTestId('login_mobile').getByRole('heading', { name: '验证码登录' }).waitFor();
});

describe('the login', () => {
  it('shows an error for a wrong SMS code, and keeps the typed text', async () => {
    const { page } = await openLogin();
    await page.getByRole('button', { name: '密码登录' }).click();
    await page.getByRole('button', { name: '验证码登录' }).click();
    const number = page.getByPlaceholder('请输入手机号');
    await number.fill('13800138000');
    await number.press('Home');
    await number.pressSequentially('1x');
    expect(await number.inputValue()).toBe('13800138000');
    await page.getByPlaceholder('请输入验证码').fill('0000');
    await logIn(page).click();
    await page.getByText('验证码错误或已过期').waitFor();
    expect(await page.getByPlaceholder('请输入验证码').inputValue()).toBe('0000');
  });

  it('shows an error for a wrong password and without a network, and keeps the typed text', async () => {
    const { page, errors } = await openLogin();
    const { phone: number } = await newUser();
    await enterPassword(page, number, 'not-mine');
    await logIn(page).click();
    await page.getByText('手机号或密码错误').waitFor();
    await page.context().setOffline(true);
    await page.getByPlaceholder('请输入密码').fill('quon2024');
    await logIn(page).click();
    await page.getByText('服务暂不可用，请稍后重试').waitFor();
    await page.context().setOffline(false);
    await logIn(page).click();
    await page.getByTestId('main').waitFor();
    const offline = errors.splice(0);
    expect(offline.filter((error) => !error.includes('ERR_INTERNET_DISCONNECTED'))).toEqual([]);
  });

  it('explains that the session has expired or the account was banned', async () => {
    const { page, restart } = await openLogin();
    const { phone: number, password, userId } = await newUser();
    await enterPassword(page, number, password);
    await logIn(page).click();
    await page.getByTestId('main').waitFor();

    await control('expire', { userId });
    await restart();
    await page.getByTestId('tip_dialog').getByText('登录已过期，请重新登录').waitFor();
    await page.getByText('知道了').click();
    await page.getByRole('checkbox').click();
    await enterPassword(page, number, password);
    await logIn(page).click();
    await page.getByTestId('main').waitFor();

    await control('ban', { userId, kind: 'account', reason: '发布广告' });
    await restart();
    await page.getByTestId('tip_dialog').getByText('由于发布广告，该账号已被禁止使用').waitFor();
    await page.getByText('知道了').click();
    await page.getByRole('checkbox').click();
    await enterPassword(page, number, password);
    await logIn(page).click();
    await page.getByText('该账号由于违反用户条款，已被永久封禁').waitFor();
  });
});

it('the password and the session token never appear in plain text in requests, logs or the storage', async () => {
  const { page, restart } = await openLogin();
  const { phone: number, password } = await newUser({ password: 'Zq7-readable' });
  const readableTexts: string[] = [];
  let token = '';
  page.on('console', (message) => readableTexts.push(message.text()));
  page.on('request', (request) => {
    readableTexts.push(request.url(), request.postDataBuffer()?.toString('latin1') ?? '');
  });
  page.on('websocket', (socket) =>
    socket.on('framesent', ({ payload }) => {
      const call = parseRpcRequest(payload);
      if (!call) return;
      readableTexts.push(call.message.toString('latin1'));
      token ||= call.headers.authorization?.replace('Bearer ', '') ?? '';
    }),
  );
  await restart();
  await page.getByRole('checkbox').click();
  await enterPassword(page, number, password);
  await logIn(page).click();
  await page.getByTestId('main').waitFor();
  await expect.poll(() => token).not.toBe('');
  readableTexts.push(page.url(), await readStorage(page));
  expect(readableTexts.join('\n')).toContain(number);
  for (const secret of [password, token])
    expect(readableTexts.filter((text) => text.includes(secret))).toEqual([]);
});

it.each(['while the app is running', 'when the app starts'])(
  'if the session expires %s, the account data is deleted from the phone',
  async (when) => {
    const [ann, ben] = await Promise.all([newUser({ nickname: '安' }), newUser({ nickname: 'Zq7-ben' })]);
    await control('say', { from: ben.userId, to: ann.userId, text: 'Zq7-secret' });
    const { page, restart } = await signedInPhone({}, ann);
    await page.getByTestId('tab_chat').tap();
    await page.getByText('Zq7-secret').first().waitFor();
    expect(await readStorage(page)).toContain('Zq7-secret');
    await control('expire', { userId: ann.userId });
    if (when === 'when the app starts') await restart();
    else await page.getByTestId('tab_post').tap();
    await page.getByRole('checkbox').waitFor();
    expect(await readStorage(page)).not.toMatch(/Zq7|quon-\d/);
  },
);

/** Returns everything that the app has stored in the browser, as text. */
const readStorage = (page: Page) =>
  page.evaluate(async () => {
    const resultOf = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
    const texts = [
      document.cookie,
      JSON.stringify({ ...localStorage }),
      JSON.stringify({ ...sessionStorage }),
    ];
    const asText = (_key: string, value: unknown) =>
      value instanceof ArrayBuffer || ArrayBuffer.isView(value)
        ? new TextDecoder('latin1').decode(value)
        : value;
    for (const { name } of await indexedDB.databases()) {
      const database = await resultOf(indexedDB.open(name!));
      for (const store of database.objectStoreNames) {
        const values = database.transaction(store).objectStore(store);
        texts.push(
          JSON.stringify([await resultOf(values.getAllKeys()), await resultOf(values.getAll())], asText),
        );
      }
      database.close();
    }
    const readFolder = async (folder: FileSystemDirectoryHandle): Promise<void> => {
      for await (const entry of folder.values()) {
        if (entry.kind === 'directory') await readFolder(entry);
        else texts.push(await (await entry.getFile()).text());
      }
    };
    await readFolder(await navigator.storage.getDirectory());
    for (const name of await caches.keys()) {
      for (const { url } of await (await caches.open(name)).keys()) texts.push(url);
    }
    return texts.join('\n');
  });

/*
 * Drives the app in a browser through sign-up, login, the back button and the end of a session.
 * The tests create users and change their state, such as an expired session or a ban, with calls
 * to the back end, and then check what the page shows. Many start with openLogin, which stops at
 * the login page with the terms accepted; those that need a session from the beginning use
 * signedInPhone. A restart shows what the app does with the state it has kept. Two tests at the
 * end search the app's stored data for texts that must not be there.
 */
import type { Page } from 'playwright-core';
import { describe, expect, inject, it } from 'vitest';
import { control, newPhoneNumber, newUser } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { newPhone } from './support/phone';
import { parseRpcRequest } from './support/rpc';
import { signedInPhone } from './support/signIn';

/** Opens the login page and accepts the terms. */
async function openLogin(options?: Parameters<typeof newPhone>[0]) {
  // The options come last, so a caller can replace the language, but the clicks below need the
  // English texts.
  const phone = await newPhone({ language: 'en', ...options });
  await phone.page.getByText('Agree & Continue').click();
  await phone.page.getByRole('checkbox').click();
  return phone;
}

/**
 * Without `exact`, Playwright also matches names that merely contain the text, and a click fails
 * if several buttons match.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/**
 * Returns before the app has reacted, so the tests wait for a screen to appear or disappear
 * afterwards.
 */
const pressBack = (page: Page) => page.evaluate(() => history.back());
const waitForMainScreen = (page: Page) => page.getByTestId('main').waitFor();

/** Requests an SMS code for this phone number, and taps the notification that suggests the code. */
async function enterSmsCode(page: Page, phoneNumber: string): Promise<void> {
  await page.getByPlaceholder('Enter Phone Number').fill(phoneNumber);
  await page.getByText('Get Verification Code').dblclick();
  const message = page.getByTestId('sms_banner');
  await expectVisible(message);
  // Takes the first four digits in a row from the notification. If there are none, `match` returns
  // null and the test fails here.
  const [code] = (await message.innerText()).match(/\d{4}/)!;
  await message.click();
  // The test never types the code, so the tap on the notification must have filled in the field.
  expect(await page.getByPlaceholder('Enter Code').inputValue()).toBe(code);
}

async function logInWithPassword(page: Page, phoneNumber: string, password: string): Promise<void> {
  await button(page, 'Login with Password').click();
  const field = page.getByPlaceholder('Enter Phone Number');
  await field.fill(phoneNumber);
  // The keyboard's Enter key moves the focus to the next field.
  await field.press('Enter');
  // Types into whichever element has the focus, so the login succeeds only if Enter has moved it
  // to the password field.
  await page.keyboard.type(password);
  await button(page, 'Log In').click();
}

it('a new user signs up with an SMS code, and can then log in with the password', async () => {
  const phoneNumber = newPhoneNumber();
  const { page, restart, screenshot } = await openLogin();
  // The double clicks in this test check that the app treats a double tap as one tap. The second
  // half could otherwise hit whatever the next screen shows in the same place.
  await button(page, 'Login with Phone Number').dblclick();
  await page.getByText('Use Another Number').click();
  await enterSmsCode(page, phoneNumber);
  await button(page, 'Log In').dblclick();

  await page.getByPlaceholder('Enter Password').fill('secret-1');
  await page.getByPlaceholder('Confirm Password').fill('secret-1');
  await page.getByText('Next').dblclick();

  // The sign-up continues after a restart, and the back button can't leave it by mistake.
  const profile = page.getByTestId('init_profile');
  await profile.waitFor();
  await restart();
  await profile.getByText('Select Birthday').waitFor();
  // Going back must open a dialog instead of leaving the profile. After "Cancel", the steps below
  // continue on the same screen.
  await pressBack(page);
  await page.getByTestId('confirm_dialog').getByText('Cancel').click();

  await profile.getByText('Select Birthday').dblclick();
  await page.getByTestId('birthday').getByText('OK').click();
  const done = profile.getByText('Start your Quon journey!');
  // The first attempt has no nickname yet and must show an error. The next button has to supply a
  // valid one, because the test doesn't type any before it tries again.
  await done.click();
  await page.getByText('Invalid Nickname Format').waitFor();
  await button(page, 'Choose a unique nickname!').click();
  await screenshot('first-profile');
  await done.dblclick();
  await waitForMainScreen(page);

  // The second phone starts at the login page without the first one's session, so this login
  // depends on the password chosen during the sign-up.
  const { page: nextPhone } = await openLogin();
  await logInWithPassword(nextPhone, phoneNumber, 'secret-1');
  await waitForMainScreen(nextPhone);
});

it('a WeChat user adds a phone number at the first login, and later logs in with WeChat alone', async () => {
  // The phone number already belongs to an account, so the WeChat login is linked to an existing
  // user here.
  const { phone: phoneNumber, userId } = await newUser();
  const { page, restart } = await openLogin();
  const weChat = button(page, 'WeChat');
  await weChat.dblclick();
  // After a refusal, the login page must remain usable: the same button is clicked again below.
  await page.getByText('Deny').click();
  await page.getByText('Cancelled').waitFor();
  await weChat.click();
  await button(page, 'Allow').dblclick();
  await page.getByTestId('login_bind').waitFor();
  await enterSmsCode(page, phoneNumber);
  await page.getByText('Next').dblclick();
  await waitForMainScreen(page);

  // Ends the session of the user who owns the phone number. That this logs the phone out also
  // shows that the WeChat login led to this user's account.
  await control('expire', { userId });
  await restart();
  await page.getByText('Got it').click();
  // The terms have to be accepted again after the session has expired.
  await page.getByRole('checkbox').click();
  await weChat.click();
  await button(page, 'Allow').click();
  // The main screen follows directly this time, without the page for adding a phone number.
  await waitForMainScreen(page);
});

describe('during the login, the back button', () => {
  it.each([
    ['WeChat', 'WeChat', 'Allow'],
    ['QQ', 'QQ', 'Allow'],
    ['the mobile carrier', 'Login with Phone Number', 'Agree & Continue'],
  ])('closes the login screen of %s', async (_, loginButton, vendorButton) => {
    const { page } = await openLogin();
    await button(page, loginButton).click();
    const vendorScreen = page.getByTestId('vendor_screen');
    await expectVisible(vendorScreen.getByText(vendorButton));
    await pressBack(page);
    // `isVisible` below doesn't wait, so the vendor's screen must be gone before the login page is
    // checked.
    await vendorScreen.waitFor({ state: 'detached' });
    expect(await page.getByTestId('login_main').isVisible()).toBe(true);
  });

  it('returns to the login page from the page for adding a phone number', async () => {
    const { page } = await openLogin();
    await button(page, 'QQ').click();
    // Wait, because the app would ignore an immediate click as the second half of a double tap.
    await page.waitForTimeout(300);
    await button(page, 'Allow').click();
    await page.getByTestId('login_bind').waitFor();
    await pressBack(page);
    await page.getByTestId('login_bind').waitFor({ state: 'detached' });
    expect(await page.getByTestId('login_main').isVisible()).toBe(true);
  });

  it('returns to the login page from the page for entering a password', async () => {
    const { page } = await openLogin();
    await button(page, 'Login with Password').click();
    // Waits for the page to open; going back too early would leave the login page instead.
    await page.getByTestId('login_mobile').waitFor();
    await pressBack(page);
    await page.getByTestId('login_mobile').waitFor({ state: 'detached' });
    expect(await page.getByTestId('login_main').isVisible()).toBe(true);
  });

  it('leaves the app from the login page', async () => {
    const { page } = await openLogin();
    const app = page.url();
    await pressBack(page);
    // The app may either close the page or go to another address. For a closed page the value is
    // `true`, which differs from the address as well.
    await expect.poll(() => page.isClosed() || page.url()).not.toBe(app);
  });

  it('closes the dialog with the terms of use', async () => {
    const { page } = await openLogin();
    // openLogin has already ticked the checkbox, so this click withdraws the consent. The login
    // button then opens the dialog with the terms instead of the next page.
    await page.getByRole('checkbox').click();
    await button(page, 'Login with Password').click();
    await page.getByTestId('agree_term').waitFor();
    await pressBack(page);
    await page.getByTestId('agree_term').waitFor({ state: 'detached' });
    expect(await page.getByTestId('login_main').isVisible()).toBe(true);
  });
});

it('the login page offers no WeChat login if WeChat isn’t installed', async () => {
  const { page } = await openLogin({ address: `${inject('appAddress')}/?without=wechat` });
  // `count` doesn't wait and would also be 0 on a page that is still loading. The QQ button shows
  // that the login buttons are there.
  await button(page, 'QQ').waitFor();
  expect(await button(page, 'WeChat').count()).toBe(0);
});

it('the login through the mobile carrier isn’t offered on a phone without a SIM card', async () => {
  const { page } = await openLogin({ address: `${inject('appAddress')}/?without=sim` });
  // With a SIM card, the same button opens the mobile carrier's screen. Here it must lead directly
  // to the form for an SMS code.
  await button(page, 'Login with Phone Number').click();
  const title = page
    .getByTestId('login_mobile')
    .getByRole('heading', { name: 'Login with Verification Code' });
  await title.waitFor();
});

describe('the login', () => {
  it('shows an error for a wrong SMS code, and keeps the typed text', async () => {
    const { page } = await openLogin();
    await button(page, 'Login with Password').click();
    // Reaches the form for the SMS code through the password form, which avoids the mobile
    // carrier's screen. No code is requested, so "0000" can't be right.
    await button(page, 'Login with Verification Code').click();
    await page.getByPlaceholder('Enter Phone Number').fill('13800138000');
    await page.getByPlaceholder('Enter Code').fill('0000');
    await button(page, 'Log In').click();
    await page.getByText('Wrong or expired verification code').waitFor();
    expect(await page.getByPlaceholder('Enter Code').inputValue()).toBe('0000');
  });

  it('ignores extra characters when the phone number is already complete', async () => {
    const { page } = await openLogin();
    await button(page, 'Login with Password').click();
    const field = page.getByPlaceholder('Enter Phone Number');
    await field.fill('13800138000');
    // Typing at the start shows whether the app rejects the extra digit or just cuts the text to
    // 11 digits: with a cut, the field would contain 11380013800. `pressSequentially` sends single
    // key presses, whereas `fill` replaces the whole text.
    await field.press('Home');
    await field.pressSequentially('1x');
    expect(await field.inputValue()).toBe('13800138000');
  });

  it('keeps the typed text after a wrong password or a network error', async () => {
    const { page } = await openLogin();
    const { phone: phoneNumber, password } = await newUser();
    await logInWithPassword(page, phoneNumber, 'not-mine');
    await page.getByText('Wrong phone number or password').waitFor();
    const passwordField = page.getByPlaceholder('Enter Password');
    expect(await passwordField.inputValue()).toBe('not-mine');

    await page.context().setOffline(true);
    // Enters the right password while offline, so the error that follows can't be about the
    // password.
    await passwordField.fill(password);
    await button(page, 'Log In').click();
    await page.getByText('Service unavailable, try again later').waitFor();

    await page.context().setOffline(false);
    // Nothing is typed again, so this login works only if both fields have kept their text after
    // the network error.
    await button(page, 'Log In').click();
    await waitForMainScreen(page);
  });

  it('explains that the session has expired', async () => {
    const user = await newUser();
    const { page, restart } = await signedInPhone({ language: 'en' }, user);
    await control('expire', { userId: user.userId });
    await restart();
    await page.getByTestId('tip_dialog').getByText('Login expired').waitFor();
  });

  it('shows the reason if a ban has logged the user out', async () => {
    const user = await newUser();
    const { page, restart } = await signedInPhone({ language: 'zh' }, user);
    // The reason is free text from the ban, and the dialog must contain it unchanged.
    const reason = '发布广告';
    await control('ban', { userId: user.userId, kind: 'account', reason });
    await restart();
    await page.getByTestId('tip_dialog').getByText(reason).waitFor();
  });

  it('tells a banned user that the account is banned', async () => {
    const user = await newUser();
    // The ban comes before the login here, so the message has to answer the login attempt itself,
    // not end a session.
    await control('ban', { userId: user.userId, kind: 'account', reason: '发布广告' });
    const { page } = await openLogin();
    await logInWithPassword(page, user.phone, user.password);
    await page.getByText('This account is permanently banned for violating the terms').waitFor();
  });
});

it('the password and the session token never appear in plain text in requests, logs or storage', async () => {
  const { page, restart } = await openLogin();
  // An unusual password can't appear in the collected texts by coincidence.
  const { phone: phoneNumber, password } = await newUser({ password: 'Zq7-readable' });
  const readableTexts: string[] = [];
  let token = '';
  page.on('console', (message) => readableTexts.push(message.text()));
  page.on('request', (request) => {
    // Latin-1 turns each byte into one character, so readable text can be found even within binary
    // data.
    readableTexts.push(request.url(), request.postDataBuffer()?.toString('latin1') ?? '');
  });
  page.on('websocket', (socket) =>
    socket.on('framesent', ({ payload }) => {
      const call = parseRpcRequest(payload);
      if (!call) return;
      readableTexts.push(call.message.toString('latin1'));
      // Keeps the first token that a call carries, without its "Bearer" prefix. The header itself
      // isn't added to the searched texts, because the token belongs there.
      token ||= call.headers.authorization?.replace('Bearer ', '') ?? '';
    }),
  );
  // Starts the app again now that the listeners are in place, because Playwright reports a
  // WebSocket only when it is opened.
  await restart();
  await page.getByRole('checkbox').click();
  await logInWithPassword(page, phoneNumber, password);
  await waitForMainScreen(page);
  // The token is known only after a call has carried it, and the search below needs it.
  await expect.poll(() => token).not.toBe('');
  readableTexts.push(page.url(), await readStorage(page));

  // The phone number isn't secret. Finding it proves that the test reads the app's data.
  expect(readableTexts.join('\n')).toContain(phoneNumber);
  // Compares the matching texts with an empty list, rather than counting them, so that a failure
  // shows where the secret was found.
  for (const secret of [password, token])
    expect(readableTexts.filter((text) => text.includes(secret))).toEqual([]);
});

const expiryTimes = ['while the app is running', 'when the app starts'];
it.each(expiryTimes)(
  'the account data is deleted from the phone if the session has expired %s',
  async (when) => {
    // "Zq7" marks the other user's nickname and message, so that one pattern finds both in the
    // stored data.
    const [ann, ben] = await Promise.all([newUser({ nickname: 'Ann' }), newUser({ nickname: 'Zq7-ben' })]);
    await control('say', { from: ben.userId, to: ann.userId, text: 'Zq7-secret' });
    const { page, restart } = await signedInPhone({}, ann);
    await page.getByTestId('tab_chat').tap();
    await page.getByText('Zq7-secret').first().waitFor();
    // Proves that the message was stored in a form this test can read. Without this, the last
    // check could pass for data that was never there.
    expect(await readStorage(page)).toContain('Zq7-secret');
    await control('expire', { userId: ann.userId });
    // The running app isn't told to restart; opening another tab gives it the occasion to notice
    // the expiry.
    if (when === 'when the app starts') await restart();
    else await page.getByTestId('tab_post').tap();
    // The checkbox belongs to the login page. The storage is read as soon as it appears, so the
    // data must be deleted by then.
    await page.getByRole('checkbox').waitFor();
    expect(await readStorage(page)).not.toMatch(/Zq7|quon-\d/);
  },
);

/** Returns everything that the app has stored in the browser, as text. */
const readStorage = (page: Page) =>
  page.evaluate(async () => {
    // The helpers are defined inside the callback because Playwright runs it in the browser, where
    // this module's functions don't exist.
    const resultOf = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
    const texts = [
      document.cookie,
      JSON.stringify({ ...localStorage }),
      JSON.stringify({ ...sessionStorage }),
    ];
    // JSON.stringify would turn an ArrayBuffer into "{}" and a byte array into a list of numbers,
    // which would hide any text in them. As its replacer, this function also reaches nested
    // values.
    const asText = (_key: string, value: unknown) =>
      value instanceof ArrayBuffer || ArrayBuffer.isView(value)
        ? new TextDecoder('latin1').decode(value)
        : value;
    for (const { name } of await indexedDB.databases()) {
      const database = await resultOf(indexedDB.open(name!));
      for (const store of database.objectStoreNames) {
        const values = database.transaction(store).objectStore(store);
        // Both requests share one transaction, which ends when no request is pending. The second
        // must therefore follow the first directly, with no other wait between them.
        texts.push(
          JSON.stringify([await resultOf(values.getAllKeys()), await resultOf(values.getAll())], asText),
        );
      }
      // An open connection could block the app when it later deletes or upgrades this database.
      database.close();
    }
    // Walks through the browser's private file system for this origin, including nested folders,
    // and reads each file as text.
    const readFolder = async (folder: FileSystemDirectoryHandle): Promise<void> => {
      for await (const entry of folder.values()) {
        if (entry.kind === 'directory') await readFolder(entry);
        else texts.push(await (await entry.getFile()).text());
      }
    };
    await readFolder(await navigator.storage.getDirectory());
    for (const name of await caches.keys()) {
      // Collects the addresses of cached requests, but not the contents of the responses.
      for (const { url } of await (await caches.open(name)).keys()) texts.push(url);
    }
    return texts.join('\n');
  });

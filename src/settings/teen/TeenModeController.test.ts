/*
 * Drives TeenModeController against a test app with stubbed user and login services, and judges
 * the outcome by the stored flag, the toast, the dialog and the current route. Each submission or
 * recovery builds a new controller, so state passes between them only through the store and the
 * current user. The groups after the first begin with teen mode on, and the handlers given to
 * `start` decide how password and owner checks end. The navigator is shared, so its layers are
 * closed after each test.
 */
import { generateKeyPairSync } from 'node:crypto';
import { Code, ConnectError, type ServiceImpl } from '@connectrpc/connect';
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { User } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { syncServerClock } from '@/device/serverClock';
import { startTestLogin } from '@/test/testAccount';
import { TeenModeController } from './TeenModeController';

const PIN = '7391';
const WRONG_PIN = '7390';
const HOUR_MS = 60 * 60_000;

/**
 * Recovery encrypts the password with this key before it calls updatePassword. Without a usable
 * key, no request would be sent and the handlers would never run.
 */
const publicKey = generateKeyPairSync('rsa', { modulusLength: 1024 })
  .publicKey.export({ type: 'spki', format: 'der' })
  .toString('base64');

afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
});

/** Starts the app. `server` handles the requests about users. */
async function start(server: Partial<ServiceImpl<typeof User>> = {}) {
  const phone = await startTestLogin({
    user: { updatePassword: () => ({}), ...server },
    login: { getPublicKey: () => ({ value: publicKey }) },
  });
  const { services } = phone;
  await navigator.replaceAll('/');
  return {
    phone,
    services,
    isOn: () => services.store.getBool('teenage_mode'),
    /** Turns teen mode on with this PIN, or off if it is on. */
    async submitPin(pin: string) {
      const teenMode = new TeenModeController(services);
      // Only a controller created while teen mode is off begins at 'explanation'. Without this
      // step, submit would call disable instead of saving the PIN.
      if (teenMode.step === 'explanation') teenMode.show('newPin');
      teenMode.setPin(pin);
      await teenMode.submit();
    },
    /** Chooses "Forgot PIN" and enters the password of the current account. */
    async recoverPin() {
      const teenMode = new TeenModeController(services);
      await teenMode.recoverPin();
      teenMode.password.setText('secret-1');
      // Returns at once unless recoverPin has moved the controller to 'accountPassword', so it has
      // no effect after another account was found.
      await teenMode.disableByPassword();
      return teenMode;
    },
  };
}

async function startInTeenMode(server?: Parameters<typeof start>[0]) {
  const app = await start(server);
  await app.submitPin(PIN);
  expect(app.isOn()).toBe(true);
  return app;
}

describe('turning teen mode on', () => {
  it('needs a PIN of four digits', async () => {
    const { submitPin, isOn } = await start();
    // Three digits leave isComplete false, so submit returns before it stores anything.
    await submitPin('739');
    expect(isOn()).toBe(false);
    await submitPin('7391');
    expect(isOn()).toBe(true);
  });

  it('returns the user to the start page and clears all notifications', async () => {
    const { submitPin, services } = await start();
    void openNamedRoute('/me_setting_index');
    void openNamedRoute('/me_setting_young');
    const clearNotifications = vi.spyOn(services.notifications, 'clear');
    await submitPin(PIN);
    expect(navigator.currentRouteName).toBe('/');
    expect(clearNotifications).toHaveBeenCalledWith();
  });

  it('doesn’t store the PIN in plain text', async () => {
    const { services } = await startInTeenMode();
    const stored = services.store.getString('go_teenage_pwd');
    expect(stored).not.toBe('');
    expect(stored).not.toContain(PIN);
  });
});

describe('in teen mode', () => {
  it.each([
    ['a user’s page', () => openNamedRoute('/user_user_home', { userId: 5 })],
    ['the page to delete the account', () => openNamedRoute('/me_setting_delete')],
  ])('%s is locked', async (_, open) => {
    await startInTeenMode();
    void open();
    await expect.poll(() => navigator.top?.kind).toBe('dialog');
    expect(navigator.currentRouteName).toBe('/');
  });

  it.each([
    ['a user', 'quonapp://user?id=5'],
    ['the profile editor', '/me_edit_profile'],
    ['the page to change the phone number', '/me_setting_phone'],
  ])('a link to %s opens no page', async (_, link) => {
    const { services, phone } = await startInTeenMode();
    services.links.onRootOpened();
    phone.openLink(link);
    await expect.poll(() => navigator.top?.kind).toBe('dialog');
    expect(navigator.currentRouteName).toBe('/');
  });

  it('chats can’t be opened from notifications', async () => {
    const { services } = await startInTeenMode();
    services.links.onRootOpened();
    const data = JSON.stringify({ link: 'quonapp://convo?imid=quon-5' });
    void services.links.handlePushClick({ data });
    await expect.poll(() => navigator.top?.kind).toBe('dialog');
    expect(navigator.currentRouteName).toBe('/');
  });

  it.each([
    ['the settings', '/me_setting_index'],
    ['the page to turn teen mode off', '/me_setting_young'],
  ] as const)('%s can still be opened', async (_, route) => {
    await startInTeenMode();
    void openNamedRoute(route);
    expect(navigator.currentRouteName).toBe(route);
  });
});

describe('turning teen mode off', () => {
  it('needs the PIN that was set when teen mode was turned on', async () => {
    const { submitPin, isOn, phone } = await startInTeenMode();
    // One wrong PIN is within the four free attempts, so no pause begins and the right PIN is
    // accepted straight afterwards.
    await submitPin(WRONG_PIN);
    expect(isOn()).toBe(true);
    expect(phone.toast).toBe(t('teenModeWrongPassword'));
    await submitPin(PIN);
    expect(isOn()).toBe(false);
  });

  it('works with the account’s password if the user has forgotten the PIN', async () => {
    let isPasswordRight = false;
    const { recoverPin, isOn } = await startInTeenMode({
      updatePassword() {
        if (!isPasswordRight) throw new ConnectError('密码错误', Code.InvalidArgument);
        return {};
      },
    });
    const { password } = await recoverPin();
    expect(password.isInvalid).toBe(true);
    expect(isOn()).toBe(true);

    isPasswordRight = true;
    await recoverPin();
    expect(isOn()).toBe(false);
  });
});

describe('after five wrong PINs', () => {
  async function submitWrongPins() {
    const app = await startInTeenMode();
    // The fifth wrong PIN is the first with a penalty: 5 - 4 = 1, and 2 ** 0 gives a pause of one
    // minute.
    for (let attempt = 1; attempt <= 5; attempt++) await app.submitPin(WRONG_PIN);
    return app;
  }

  it('even the right PIN is refused until the waiting time has ended', async () => {
    const { submitPin, isOn, phone, services } = await submitWrongPins();
    // The pause is looked at before the PIN is verified, so this attempt is neither checked nor
    // counted.
    await submitPin(PIN);
    expect(isOn()).toBe(true);
    expect(phone.toast).toBe(t('teenModePause', { x: 1 }));

    // Moves the end one second into the past. -1000 / 60000 rounds up to 0 minutes, so PINs are
    // verified again.
    await services.store.setInt('teenage_pause_end', Date.now() - 1000);
    await submitPin(PIN);
    expect(isOn()).toBe(false);
  });

  it('changing the phone’s clock doesn’t shorten the waiting time', async () => {
    const { submitPin, isOn } = await submitWrongPins();
    // Taken before Date.now is replaced, so it holds the true time while the phone's clock is
    // eight hours ahead, far beyond the one-minute pause.
    const serverTime = new Date().toUTCString();
    const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * HOUR_MS);
    // Runs even if the test fails. The real Date.now has to be back before the clock is
    // synchronised, or the shift would carry over to later tests.
    onTestFinished(() => {
      now.mockRestore();
      syncServerClock(new Date().toUTCString());
    });
    syncServerClock(serverTime);
    await submitPin(PIN);
    expect(isOn()).toBe(true);
  });

  it('a new PIN resets the waiting time and the number of wrong PINs', async () => {
    const { submitPin, recoverPin, isOn } = await submitWrongPins();
    // Recovery by password doesn't consult the pause, so it works while PINs are still refused.
    await recoverPin();
    const newPin = '2468';
    await submitPin(newPin);
    expect(isOn()).toBe(true);
    // With the old count this would be the sixth wrong PIN: 6 - 4 = 2, a pause of two minutes, and
    // the right PIN below would be refused.
    await submitPin(WRONG_PIN);
    await submitPin(newPin);
    expect(isOn()).toBe(false);
  });
});

describe('if another account has turned teen mode on', () => {
  async function startWithOtherAccount(shareUser: () => object) {
    const app = await start({ shareUser });
    const logIn = async (userId: number) => {
      await app.services.currentUser.setToken(`token-${userId}`);
      Object.assign(app.services.currentUser.profile, { userId });
    };
    await logIn(7);
    // Turning teen mode on stores the current user as its owner, so account 7 has to be logged in
    // here and account 8 only afterwards.
    await app.submitPin(PIN);
    await logIn(8);
    return app;
  }

  it.each([
    ['the user can log out', true, ''],
    ['the user can stay logged in', false, 'token-8'],
  ])('%s, but their password doesn’t turn teen mode off', async (_, logsOut, token) => {
    const { recoverPin, isOn, services } = await startWithOtherAccount(() => ({}));
    // Not awaited yet, because recoverPin stays pending until the dialog is closed.
    const recovering = recoverPin();
    await expect.poll(() => navigator.top?.props.title).toBe(t('teenModeOtherAccount'));
    navigator.close(navigator.top, logsOut);
    await recovering;
    expect(isOn()).toBe(true);
    expect(services.currentUser.token).toBe(token);
  });

  // NotFound marks the owner as deleted, which opens the password step. With Internal, findOwner
  // gives undefined, the step stays 'pin' and the entered password is ignored.
  it.each([
    ['turns teen mode off if the other account was deleted', Code.NotFound, false],
    ['doesn’t turn teen mode off while the other account can’t be checked', Code.Internal, true],
  ])('the user’s password %s', async (_, errorCode, staysOn) => {
    const { recoverPin, isOn } = await startWithOtherAccount(() => {
      throw new ConnectError('', errorCode);
    });
    await recoverPin();
    expect(isOn()).toBe(staysOn);
  });
});

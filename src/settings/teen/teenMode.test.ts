/*
 * Checks teen mode through its controller, the store and the navigator of a test account whose
 * server is stubbed. The helpers returned by `start` prepare a controller but leave the final
 * submission to the test, so a test can inspect it or submit it twice. Whether a submission turns
 * teen mode on or off depends on the flag in the store at the moment the controller is created.
 */
import { generateKeyPairSync } from 'node:crypto';
import { Code, ConnectError, type ServiceImpl } from '@connectrpc/connect';
import { afterEach, expect, it, vi } from 'vitest';
import { startTestAccount } from '@/account/testAccount';
import type { User } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { syncServerClock } from '@/device/serverClock';
import { TeenModeController } from './TeenModeController';

const key = generateKeyPairSync('rsa', { modulusLength: 1024 })
  .publicKey.export({ type: 'spki', format: 'der' })
  .toString('base64');

afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
});

/**
 * The handlers in `user` come last in the spread, so a test can replace the updatePassword that
 * accepts any password.
 */
async function start(user: Partial<ServiceImpl<typeof User>> = {}) {
  const phone = await startTestAccount({
    user: { updatePassword: () => ({}), ...user },
    login: { getPublicKey: () => ({ value: key }) },
  });
  await navigator.replaceAll('/');
  const enter = (pin: string) => {
    const teenMode = new TeenModeController(phone.services);
    if (teenMode.step === 'explanation') teenMode.show('newPin');
    teenMode.setPin(pin);
    return teenMode;
  };
  const recoverPin = async () => {
    // The PIN stays empty because recovery never submits it. The new controller starts at 'pin'
    // while teen mode is on, and recoverPin decides whether it moves on to the password.
    const teenMode = enter('');
    await teenMode.recoverPin();
    teenMode.password.setText('secret-1');
    return teenMode;
  };
  const isOn = () => phone.services.store.getBool('teenage_mode');
  // Changes only the user ID, which is what the owner check compares. The token stays as it is.
  const logIn = (userId: number) => Object.assign(phone.services.currentUser.profile, { userId });
  // The toast is wrapped in a function so that a test reads the latest one and not the one from
  // the start.
  return { ...phone, enter, recoverPin, isOn, logIn, toast: () => phone.toast };
}

it('turns teen mode on with a PIN of four digits, and off only with the same PIN', async () => {
  const { enter, isOn, services, toast } = await start();
  await enter('739').submit();
  expect(isOn()).toBe(false);
  void openNamedRoute('/me_setting_index');
  void openNamedRoute('/me_setting_young');
  const clear = vi.spyOn(services.notifications, 'clear');
  await enter('7391').submit();
  expect([isOn(), navigator.currentRouteName]).toEqual([true, '/']);
  expect(clear).toHaveBeenCalledWith();
  expect(services.store.getString('go_teenage_pwd')).not.toContain('7391');

  await enter('7390').submit();
  expect([isOn(), toast()]).toEqual([true, '密码错误']);
  await enter('7391').submit();
  expect(isOn()).toBe(false);
});

it('opens the settings but no other page in teen mode, also from links and notifications', async () => {
  const { enter, services, openLink } = await start();
  await enter('7391').submit();
  services.links.onRootOpened();
  const lockedPages = [
    () => openNamedRoute('/user_user_home', { userId: 5 }),
    () => openNamedRoute('/me_setting_delete'),
    () => openLink('quonapp://user?id=5'),
    () => openLink('/me_edit_profile'),
    () => openLink('/me_setting_phone'),
    () => services.links.handlePushClick({ data: JSON.stringify({ link: 'quonapp://convo?imid=quon-5' }) }),
  ];
  for (const open of lockedPages) {
    void open();
    await expect.poll(() => navigator.top?.kind).toBe('dialog');
    expect(navigator.currentRouteName).toBe('/');
    // The dialog has to go before the next page is tried. Otherwise the next poll would find the
    // old dialog and pass even if that page opened none.
    navigator.close();
  }
  for (const route of ['/me_setting_index', '/me_setting_young'] as const) {
    void openNamedRoute(route);
    expect(navigator.currentRouteName).toBe(route);
  }
});

it('turns teen mode off without the PIN if the account password is right', async () => {
  let isRight = false;
  const { enter, recoverPin, isOn } = await start({
    updatePassword() {
      if (!isRight) throw new ConnectError('密码错误', Code.InvalidArgument);
      return {};
    },
  });
  await enter('7391').submit();
  const teenMode = await recoverPin();
  await teenMode.disableByPassword();
  expect([isOn(), teenMode.password.isInvalid]).toEqual([true, true]);
  isRight = true;
  // The same controller can be used again, because a refused password leaves its step at
  // 'accountPassword'.
  await teenMode.disableByPassword();
  expect(isOn()).toBe(false);
});

it('pauses after five wrong PINs, even if the phone’s clock is set forward', async () => {
  const { enter, isOn, services, toast } = await start();
  await enter('7391').submit();
  // Submits 1000 to 1004, none of which is the PIN. The first four are free and the fifth starts a
  // pause of one minute.
  for (let pin = 1000; pin < 1005; pin++) await enter(String(pin)).submit();
  await enter('7391').submit();
  expect([isOn(), toast()]).toEqual([true, '密码错误次数过多，请1分钟后再试']);
  const today = new Date().toUTCString();
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * 3_600_000);
  // Passes on the true time while the phone's clock is eight hours ahead, so the pause can be
  // measured by the server's time.
  syncServerClock(today);
  await enter('7391').submit();
  now.mockRestore();
  syncServerClock(new Date().toUTCString());
  expect(isOn()).toBe(true);

  // Has to come after the real Date.now is restored. With the shifted clock, this end would lie
  // almost eight hours in the future.
  await services.store.setInt('teenage_pause_end', Date.now() - 1000);
  await enter('7391').submit();
  expect(isOn()).toBe(false);
});

it('forgets the wrong PINs once teen mode is turned on again', async () => {
  const { enter, recoverPin, isOn } = await start();
  await enter('7391').submit();
  for (let pin = 1000; pin < 1005; pin++) await enter(String(pin)).submit();
  await (await recoverPin()).disableByPassword();
  // The first round saves the new PIN and the second one enters it. If the old pause were still
  // stored, the second round would be refused and teen mode would stay on.
  for (const expected of [true, false]) {
    await enter('2468').submit();
    expect(isOn()).toBe(expected);
  }
});

it('offers to log out if another account turned teen mode on, and refuses the password of the current one', async () => {
  const { enter, recoverPin, isOn, logIn, services } = await start({ shareUser: () => ({}) });
  await services.currentUser.setToken('token-8');
  logIn(7);
  await enter('7391').submit();
  logIn(8);
  // Staying logged in is tried first, because logging out clears the token that this case expects
  // to keep.
  for (const logsOut of [false, true]) {
    const recovering = recoverPin();
    await expect.poll(() => navigator.top?.props.title).toBe('请登录开启青少年模式的账号');
    navigator.close(navigator.top, logsOut);
    // The step is still 'pin' after the dialog, so the password is ignored whichever answer was
    // given.
    await (await recovering).disableByPassword();
    expect([isOn(), services.currentUser.token]).toEqual([true, logsOut ? '' : 'token-8']);
  }
});

it.each([
  ['accepts', 'was deleted', Code.NotFound, false],
  ['refuses', 'can’t be checked', Code.Internal, true],
])(
  '%s the current account’s password if the account that turned teen mode on %s',
  async (_, __, code, staysOn) => {
    const { enter, recoverPin, isOn, logIn } = await start({
      shareUser() {
        throw new ConnectError('', code);
      },
    });
    logIn(7);
    await enter('7391').submit();
    logIn(8);
    // Only NotFound leads to the password step. After Internal the owner is unknown, so this call
    // returns without sending the password.
    await (await recoverPin()).disableByPassword();
    expect(isOn()).toBe(staysOn);
  },
);

import { generateKeyPairSync } from 'node:crypto';
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, expect, it, vi } from 'vitest';
import { startTestAccount } from '@/account/testAccount';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { syncServerClock } from '@/device/serverClock';
import { TeenModeController } from './TeenModeController';

const key = generateKeyPairSync('rsa', { modulusLength: 1024 })
  .publicKey.export({ type: 'spki', format: 'der' })
  .toString('base64');

afterEach(() => {
  for (const layer of navigator.open) navigator.close(layer);
});

async function start(updatePassword: () => object = () => ({})) {
  const phone = await startTestAccount({
    user: { updatePassword },
    login: { getPublicKey: () => ({ value: key }) },
  });
  await navigator.replaceAll('/');
  const enter = (pin: string) => {
    const teenMode = new TeenModeController(phone.services);
    if (teenMode.step === 'explanation') teenMode.show('newPin');
    teenMode.setPin(pin);
    return teenMode;
  };
  const isOn = () => phone.services.store.getBool('teenage_mode');
  return { ...phone, enter, isOn, toast: () => phone.toast };
}

it('closes all but the settings on every way, and ends with its PIN only', async () => {
  const { enter, isOn, services, openLink, toast } = await start();
  await enter('739').submit();
  expect(isOn()).toBe(false);
  void openNamedRoute('/me_setting_index');
  void openNamedRoute('/me_setting_young');
  const clear = vi.spyOn(services.notifications, 'clear');
  await enter('7391').submit();
  expect([isOn(), navigator.currentRouteName]).toEqual([true, '/']);
  expect(clear).toHaveBeenCalledWith();
  expect(services.store.getString('go_teenage_pwd')).not.toContain('7391');

  services.links.openGate();
  const ways = [
    () => openNamedRoute('/user_user_home', { userId: 5 }),
    () => openLink('quonapp://user?id=5'),
    () => openLink('/me_edit_profile'),
    () => services.links.handlePushClick({ data: JSON.stringify({ link: 'quonapp://convo?imid=quon-5' }) }),
  ];
  for (const way of ways) {
    void way();
    await expect.poll(() => navigator.top?.kind).toBe('dialog');
    expect(navigator.currentRouteName).toBe('/');
    navigator.close();
  }
  void openNamedRoute('/me_setting_young');
  expect(navigator.currentRouteName).toBe('/me_setting_young');

  await enter('7390').submit();
  expect([isOn(), toast()]).toEqual([true, '密码错误']);
  await enter('7391').submit();
  expect(isOn()).toBe(false);
});

it('lets whoever forgot the PIN out with the password of the account', async () => {
  let isRight = false;
  const { enter, isOn } = await start(() => {
    if (!isRight) throw new ConnectError('密码错误', Code.InvalidArgument);
    return {};
  });
  await enter('7391').submit();
  const teenMode = enter('');
  teenMode.password.setText('secret-1');
  await teenMode.disableByPassword();
  expect([isOn(), teenMode.password.wrong]).toEqual([true, true]);
  isRight = true;
  await teenMode.disableByPassword();
  expect(isOn()).toBe(false);
});

it('a PIN cannot be guessed by trying, nor can another account turn the mode off', async () => {
  const { enter, isOn, services, toast } = await start();
  services.currentUser.profile.userId = 7;
  await enter('7391').submit();
  for (let pin = 1000; pin < 1005; pin++) await enter(String(pin)).submit();
  await enter('7391').submit();
  expect([isOn(), toast()]).toEqual([true, '密码错误次数过多，请1分钟后再试']);
  // Nor by turning the phone's clock on.
  const today = new Date().toUTCString();
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 8 * 3_600_000);
  syncServerClock(today);
  await enter('7391').submit();
  now.mockRestore();
  syncServerClock(new Date().toUTCString());
  expect(isOn()).toBe(true);

  services.currentUser.profile.userId = 8;
  const teenMode = enter('');
  teenMode.password.setText('secret-1');
  await teenMode.disableByPassword();
  expect(isOn()).toBe(true);

  services.currentUser.profile.userId = 7;
  await teenMode.disableByPassword();
  expect(isOn()).toBe(false);
  // Nobody has tried to guess the new one.
  for (const wanted of [true, false]) {
    await enter('2468').submit();
    expect(isOn()).toBe(wanted);
  }

  await enter('7391').submit();
  await services.store.setInt('teenage_pause_end', Date.now() - 1000);
  await enter('7391').submit();
  expect(isOn()).toBe(false);
});

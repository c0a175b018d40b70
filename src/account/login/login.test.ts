import { create } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { expect, it, vi } from 'vitest';
import { LoginConnectReplySchema, LoginReplySchema, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import type { CarrierEvent } from '@/device/sdk/carrier';
import { startTestAccount } from '../testAccount';
import { BindPhoneController } from './BindPhoneController';
import { LoginMainController } from './LoginMainController';
import { PhoneLoginController } from './PhoneLoginController';

const loginReply = create(LoginReplySchema, { userId: 9, status: UserStatus.NormalUser, token: 'token-9' });

async function openLoginPage(login: NonNullable<Parameters<typeof startTestAccount>[0]>['login'] = {}) {
  const phone = await startTestAccount({ login });
  const { controller, end } = openController(() => new LoginMainController(phone.services, undefined));
  await vi.waitFor(() => {
    expect([controller.vendorAccounts.weChatInstalled, phone.calls]).toEqual([true, ['CheckAppVersion']]);
  });
  phone.calls.length = 0;
  return { ...phone, controller, end, page: () => phone.page, toast: () => phone.toast };
}

it('no login starts before the user accepts the terms, and accepting them starts none by itself', async () => {
  const { controller, calls, page } = await openLoginPage();
  const logins = [
    controller.loginWithSimCard,
    controller.loginWithPassword,
    controller.loginWithWechat,
    controller.loginWithQq,
  ];
  for (const login of logins) {
    const finished = login();
    expect(navigator.top?.kind).toBe('sheet');
    navigator.back();
    await finished;
  }
  const finished = controller.loginWithSimCard();
  navigator.close(undefined, true);
  await finished;
  expect([controller.hasAgreed, calls, page()[0]]).toEqual([true, [], '/login_login_main']);

  await Promise.all([controller.loginWithSimCard(), controller.loginWithWechat()]);
  expect(calls).toEqual(['carrier', 'WeChat']);
  await controller.loginWithPassword();
  expect(page()).toEqual(['/login_login_mobile', { loginByPassword: true }]);
});

const carrierProof = { token: 't', opToken: 'o', operator: 'CMCC' };

it.each<[string, CarrierEvent, page: string, calls: string[]]>([
  [
    "logs in with the carrier's proof",
    { ret: carrierProof },
    '/',
    ['LoginBySec', 'login_by_sec 9', 'GetProfile'],
  ],
  ['ignores an incomplete proof', { ret: { ...carrierProof, opToken: '' } }, '/login_login_main', []],
  [
    "stays on the login page if the user closes the carrier's page",
    { ret: 'onUserCanceled' },
    '/login_login_main',
    [],
  ],
  ['opens the SMS login for another phone number', { ret: 'onOtherLogin' }, '/login_login_mobile', []],
  ['opens the SMS login if there is no SIM card', { err: { message: 'no SIM' } }, '/login_login_mobile', []],
  [
    "closes the carrier's page when the user taps the control for another number",
    { customViewClick: '', tag: 103 },
    '/login_login_mobile',
    ['carrier page closed'],
  ],
  ['ignores other controls', { customViewClick: '', tag: 104 }, '/login_login_main', []],
])('one-tap login %s', async (_, event, page, calls) => {
  const phone = await openLoginPage({ loginBySec: () => loginReply });
  phone.sdk.carrier.emit(event);
  await vi.waitFor(() => expect([phone.page()[0], phone.calls]).toEqual([page, calls]));
  phone.end();
});

it.each<[string, (sdk: Awaited<ReturnType<typeof openLoginPage>>['sdk']) => void]>([
  ['the carrier', ({ carrier }) => carrier.emit({ ret: carrierProof })],
  ['WeChat', ({ weChat }) => weChat.emit({ errCode: 0, code: 'c' })],
  ['QQ', ({ qq }) => qq.emit({ ret: 0, openid: 'open-9' })],
])("a login through %s succeeds even if the server's first response is lost", async (vendor, authorize) => {
  // Each case needs its own token, because calls of the same session are throttled.
  const user = { userId: 9, status: UserStatus.NormalUser, token: `token from ${vendor}` };
  const loseFirstResponse = vi.fn().mockImplementationOnce(() => {
    throw new ConnectError('', Code.DeadlineExceeded);
  });
  const logIn = () => {
    loseFirstResponse();
    return user;
  };
  const phone = await openLoginPage({ loginBySec: logIn, loginByWechat: logIn, loginByQQ: logIn });
  authorize(phone.sdk);
  await vi.waitFor(() => expect(phone.page()[0]).toBe('/'));
  phone.end();
});

it('a WeChat login asks for a phone number when the WeChat account has none yet', async () => {
  const loginByWechat = () =>
    create(LoginConnectReplySchema, { status: UserStatus.UnsetPhoneNumber, openId: 'open-9' });
  const { sdk, page, end } = await openLoginPage({ loginByWechat });
  sdk.weChat.emit({ errCode: 0, code: 'c' });
  await vi.waitFor(() => expect(page()).toEqual(['/login_login_bind', { channel: 2, identity: 'open-9' }]));
  end();
});

it('a new WeChat user logs in by adding a phone number with its code, and each mistake shows an error', async () => {
  const loginAndBind = vi
    .fn(() => loginReply)
    .mockImplementationOnce(() => {
      throw new ConnectError('该手机号已绑定其他账号', Code.FailedPrecondition);
    });
  const { services, page, toast } = await openLoginPage({ loginAndBind });
  const binding = new BindPhoneController(services, 2, 'open-9');
  binding.form.setPhone('10000000000');
  await binding.submit();
  expect(toast()).toBe('暂不支持该手机号');
  binding.form.setPhone('13900000001');
  binding.form.setCode('123');
  await binding.submit();
  expect(toast()).toBe('验证码错误，请重试');
  binding.form.setCode('1234');
  await binding.submit();
  expect([toast(), binding.form.invalidField]).toEqual(['该手机号已绑定其他账号', 'phone']);
  await Promise.all([binding.submit(), binding.submit()]);
  expect(page()[0]).toBe('/');
  expect(loginAndBind).toHaveBeenCalledTimes(2);
  expect(loginAndBind.mock.calls.at(1)?.at(0)).toMatchObject({
    phone: '13900000001',
    areaCode: '86',
    code: '1234',
    channel: 2,
    openId: 'open-9',
  });
});

it('the phone login keeps the entered text after an error and when the user switches between password and code', async () => {
  const refuse = () => {
    throw new ConnectError('验证码错误或已过期', Code.InvalidArgument);
  };
  const { services, page, toast } = await openLoginPage({ loginBySms: refuse });
  const login = new PhoneLoginController(services, true);
  login.form.setPhone('13900000001');
  login.password.setText('short');
  expect(login.submitEnabled).toBe(false);
  await login.submit();
  expect([toast(), login.password.isInvalid]).toEqual(['密码错误，请重试', true]);

  login.switchMode();
  login.form.setCode('1234');
  expect(login.submitEnabled).toBe(true);
  await login.submit();
  expect(toast()).toBe('验证码错误或已过期');
  login.switchMode();
  expect([login.form.phone, login.form.code, login.password.text]).toEqual(['13900000001', '1234', 'short']);
  expect(page()[0]).toBe('/login_login_main');
});

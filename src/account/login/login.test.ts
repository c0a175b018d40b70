/*
 * Runs the login controllers against a fake server and fake vendor SDKs, from accepting the terms
 * to one-tap, WeChat, QQ and phone logins. `openLoginPage` starts the app and waits until the page
 * has settled. A test then calls a controller method or emits an SDK event, and checks the current
 * page, the toast and the `calls` log. Controllers for later steps are created directly on the
 * same services, so the login page stays the current page until a login succeeds.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import {
  ConnectChannel,
  LoginConnectReplySchema,
  LoginReplySchema,
  UserStatus,
} from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { t } from '@/app/texts/texts';
import type { CarrierEvent, CarrierProof } from '@/device/sdk/carrier';
import { startTestAccount } from '../testAccount';
import { BindPhoneController } from './BindPhoneController';
import { LoginMainController } from './LoginMainController';
import { PhoneLoginController } from './PhoneLoginController';

/**
 * The options of `startTestAccount` and their `login` property are both optional, so each needs
 * its own `NonNullable` before the type of the fake methods can be read.
 */
type LoginMethods = NonNullable<NonNullable<Parameters<typeof startTestAccount>[0]>['login']>;

/**
 * The status `NormalUser` leads straight to the main page "/", and the user ID reappears in the
 * expected event `login_by_sec 9`.
 */
const loginReply = create(LoginReplySchema, { userId: 9, status: UserStatus.NormalUser, token: 'token-9' });
/**
 * A complete proof. The case for an incomplete one copies it and replaces `opToken`.
 */
const carrierProof: CarrierProof = { token: 't', opToken: 'o', operator: 'CMCC' };

/** Opens the login page. `login` contains the methods of the fake server. */
async function openLoginPage(login: LoginMethods = {}) {
  const phone = await startTestAccount({ login });
  const { controller, end } = openController(() => new LoginMainController(phone.services, undefined));
  // Opening the page starts work that ends later. Without this wait, `CheckAppVersion` could be
  // logged after the log is emptied, and the exact comparisons of `calls` would fail.
  await vi.waitFor(() => {
    expect(controller.vendorAccounts.weChatInstalled).toBe(true);
    expect(phone.calls).toEqual(['CheckAppVersion']);
  });
  // Empties the array in place, because the fake server keeps appending to this same array, which
  // the tests receive through the spread.
  phone.calls.length = 0;
  // The spread reads `page` and `toast` once, so functions replace them and return the current
  // value whenever a test asks.
  return { ...phone, controller, end, page: () => phone.page, toast: () => phone.toast };
}

describe('the terms on the login page', () => {
  // `as const` keeps the literal names, so that `controller[method]` has a callable type, and
  // `satisfies` rejects names the controller doesn't have.
  const loginMethods = [
    'loginWithSimCard',
    'loginWithPassword',
    'loginWithWechat',
    'loginWithQq',
  ] as const satisfies (keyof LoginMainController)[];

  it.each(loginMethods)('must be accepted before %s', async (method) => {
    const { controller, calls, page } = await openLoginPage();
    // Not awaited yet, because the login stays pending until the sheet with the terms is closed.
    const login = controller[method]();
    expect(navigator.top?.kind).toBe('sheet');
    navigator.back();
    await login;
    expect(calls).toEqual([]);
    expect(page()[0]).toBe('/login_login_main');
  });

  it('can be accepted in a sheet without starting the login', async () => {
    const { controller, calls } = await openLoginPage();
    const login = controller.loginWithSimCard();
    // Closes the sheet with the result `true`, which counts as acceptance. The pending login still
    // ends without contacting the carrier.
    navigator.close(undefined, true);
    await login;
    expect(controller.hasAgreed).toBe(true);
    expect(calls).toEqual([]);
  });

  it('allow all logins once they are accepted', async () => {
    const { controller, calls, page } = await openLoginPage();
    controller.setAgreed(true);
    await controller.loginWithSimCard();
    await controller.loginWithWechat();
    expect(calls).toEqual(['carrier', 'WeChat']);
    await controller.loginWithPassword();
    expect(page()).toEqual(['/login_login_mobile', { loginByPassword: true }]);
  });
});

/**
 * `page` is the path after the event. Leaving out `calls` means that the event must cause no calls
 * at all.
 */
interface OneTapCase {
  event: CarrierEvent;
  page: string;
  calls?: string[];
}

it.each<[result: string, OneTapCase]>([
  [
    "logs in with the carrier's proof",
    {
      event: { ret: carrierProof },
      page: '/',
      calls: ['LoginBySec', 'login_by_sec 9', 'GetProfile'],
    },
  ],
  [
    'ignores an incomplete proof from the carrier',
    {
      event: { ret: { ...carrierProof, opToken: '' } },
      page: '/login_login_main',
    },
  ],
  [
    "stays on the login page if the user closes the carrier's page",
    {
      event: { ret: 'onUserCanceled' },
      page: '/login_login_main',
    },
  ],
  [
    'opens the SMS login if the user prefers another phone number',
    {
      event: { ret: 'onOtherLogin' },
      page: '/login_login_mobile',
    },
  ],
  [
    'opens the SMS login if there is no SIM card',
    {
      event: { err: { message: 'no SIM' } },
      page: '/login_login_mobile',
    },
  ],
  [
    "closes the carrier's page when the user taps the button for another number",
    {
      event: { customViewClick: '', tag: 103 },
      page: '/login_login_mobile',
      calls: ['carrier page closed'],
    },
  ],
  [
    "ignores unknown buttons on the carrier's page",
    {
      event: { customViewClick: '', tag: 104 },
      page: '/login_login_main',
    },
  ],
])('one-tap login %s', async (_, { event, page, calls = [] }) => {
  // The fake server would accept a login in all cases, so an empty log shows that the app sent no
  // request.
  const phone = await openLoginPage({ loginBySec: () => loginReply });
  phone.sdk.carrier.emit(event);
  // A successful login passes through several asynchronous steps, so the page and the calls are
  // polled together until both match.
  await vi.waitFor(() => {
    expect(phone.page()[0]).toBe(page);
    expect(phone.calls).toEqual(calls);
  });
  phone.end();
});

it.each<[string, (sdk: Awaited<ReturnType<typeof openLoginPage>>['sdk']) => void]>([
  ['the carrier', ({ carrier }) => carrier.emit({ ret: carrierProof })],
  ['WeChat', ({ weChat }) => weChat.emit({ errCode: 0, code: 'c' })],
  ['QQ', ({ qq }) => qq.emit({ ret: 0, openid: 'open-9' })],
])("a login through %s succeeds even if the server's first response is lost", async (vendor, authorize) => {
  // Each case needs its own token, because calls of the same session are throttled.
  const user = { userId: 9, status: UserStatus.NormalUser, token: `token from ${vendor}` };
  // Throws on the first call and returns undefined from then on. The first request therefore fails
  // with `DeadlineExceeded`, and the second one gets the user.
  const loseFirstResponse = vi.fn().mockImplementationOnce(() => {
    throw new ConnectError('', Code.DeadlineExceeded);
  });
  // Returns a plain object instead of a message of one schema, so that the same handler can answer
  // all three login methods.
  const logIn = () => {
    loseFirstResponse();
    return user;
  };
  const phone = await openLoginPage({ loginBySec: logIn, loginByWechat: logIn, loginByQQ: logIn });
  authorize(phone.sdk);
  // The main page can be reached only through a second request, since the first one has thrown.
  await vi.waitFor(() => expect(phone.page()[0]).toBe('/'));
  phone.end();
});

it('a login with a new WeChat account asks for a phone number', async () => {
  const loginByWechat = () =>
    create(LoginConnectReplySchema, { status: UserStatus.UnsetPhoneNumber, openId: 'open-9' });
  const { sdk, page, end } = await openLoginPage({ loginByWechat });
  sdk.weChat.emit({ errCode: 0, code: 'c' });
  // The `openId` of the reply is passed to the binding page as `identity`, next to the channel it
  // belongs to.
  await vi.waitFor(() =>
    expect(page()).toEqual(['/login_login_bind', { channel: ConnectChannel.WECHAT, identity: 'open-9' }]),
  );
  end();
});

describe('adding a phone number to a new WeChat account', () => {
  const phoneNumber = '13900000001';

  async function openBinding(loginAndBind: LoginMethods['loginAndBind']) {
    const phone = await openLoginPage({ loginAndBind });
    const binding = new BindPhoneController(phone.services, ConnectChannel.WECHAT, 'open-9');
    return { ...phone, binding };
  }

  it('rejects numbers from outside mainland China', async () => {
    const { binding, toast } = await openBinding(() => loginReply);
    // This number has 11 digits and starts with 1, but its second digit is 0, which
    // `isMainlandMobile` doesn't accept.
    binding.form.setPhone('10000000000');
    await binding.submit();
    expect(toast()).toBe(t('phoneNotSupported'));
  });

  it('rejects an incomplete code', async () => {
    const { binding, toast } = await openBinding(() => loginReply);
    binding.form.setPhone(phoneNumber);
    binding.form.setCode('123');
    await binding.submit();
    expect(toast()).toBe(t('wrongCode'));
  });

  it('marks a number as invalid if another account uses it', async () => {
    const { binding, toast } = await openBinding(() => {
      throw new ConnectError('该手机号已绑定其他账号', Code.FailedPrecondition);
    });
    binding.form.setPhone(phoneNumber);
    binding.form.setCode('1234');
    await binding.submit();
    expect(toast()).toBe('该手机号已绑定其他账号');
    expect(binding.form.invalidField).toBe('phone');
  });

  it('logs in with a single request, even after a double tap', async () => {
    // The unused parameter gives the mock a typed argument list, without which `lastCall![0]`
    // below wouldn't compile.
    const loginAndBind = vi.fn((_request: object) => loginReply);
    const { binding, page } = await openBinding(loginAndBind);
    binding.form.setPhone(phoneNumber);
    binding.form.setCode('1234');
    // The second call starts while the first is still pending, as with a double tap.
    await Promise.all([binding.submit(), binding.submit()]);
    expect(page()[0]).toBe('/');
    expect(loginAndBind).toHaveBeenCalledOnce();
    // The area code is never typed, so the controller has to add it. Other fields of the message
    // are ignored by `toMatchObject`.
    expect(loginAndBind.mock.lastCall![0]).toMatchObject({
      phone: phoneNumber,
      areaCode: '86',
      code: '1234',
      channel: ConnectChannel.WECHAT,
      openId: 'open-9',
    });
  });
});

describe('the login with a phone number', () => {
  const wrongCodeMessage = '验证码错误或已过期';

  async function openPhoneLogin({ usesPassword }: { usesPassword: boolean }) {
    const phone = await openLoginPage({
      loginBySms: () => {
        throw new ConnectError(wrongCodeMessage, Code.InvalidArgument);
      },
    });
    const login = new PhoneLoginController(phone.services, usesPassword);
    // Both modes share this phone number, so the tests only have to enter a password or a code.
    login.form.setPhone('13900000001');
    return { ...phone, login };
  }

  it('marks a password as invalid if it is too short', async () => {
    const { login, toast } = await openPhoneLogin({ usesPassword: true });
    // Five characters, one less than `MIN_PASSWORD_LENGTH`. Submitting despite the disabled button
    // must still explain the problem.
    login.password.setText('short');
    expect(login.submitEnabled).toBe(false);
    await login.submit();
    expect(toast()).toBe(t('wrongPassword'));
    expect(login.password.isInvalid).toBe(true);
  });

  it("shows the server's message for a wrong code, and stays on the page", async () => {
    const { login, toast, page } = await openPhoneLogin({ usesPassword: false });
    login.form.setCode('1234');
    expect(login.submitEnabled).toBe(true);
    await login.submit();
    expect(toast()).toBe(wrongCodeMessage);
    expect(page()[0]).toBe('/login_login_main');
  });

  it('keeps the typed text when the user switches between password and code', async () => {
    const { login } = await openPhoneLogin({ usesPassword: true });
    login.password.setText('short');
    login.switchMode();
    login.form.setCode('1234');
    // This request fails, so the test also proves that a rejected code doesn't clear the fields.
    await login.submit();
    login.switchMode();
    expect(login.form).toMatchObject({ phone: '13900000001', code: '1234' });
    expect(login.password.text).toBe('short');
  });
});

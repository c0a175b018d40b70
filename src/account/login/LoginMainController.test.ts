/*
 * Opens the login page's controller on a fake server and fake vendor SDKs, and follows each way to
 * log in up to the page it leads to. The first group covers the terms, which hold back each login
 * method until they are accepted. The later tests emit the events that the SDKs would send after
 * an authorization, and wait for the page that the server's reply calls for.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import { ConnectChannel, LoginConnectReplySchema, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import type { CarrierProof } from '@/device/sdk/carrier';
import { type LoginMethods, startTestLogin } from '@/test/testAccount';
import { LoginMainController } from './LoginMainController';

const carrierProof: CarrierProof = { token: 't', opToken: 'o', operator: 'CMCC' };

/** Opens the login page. `login` contains the methods of the fake server. */
async function openLoginPage(login: LoginMethods = {}) {
  // Opening the page starts work in the background: the check for installed apps and the version
  // check. The helper waits for both, so that they can't mix with the calls a test expects.
  const app = await startTestLogin({ login });
  const { controller, end } = openController(() => new LoginMainController(app.services, undefined));
  await vi.waitFor(() => {
    expect(controller.vendorAccounts.weChatInstalled).toBe(true);
    expect(app.calls).toEqual(['CheckAppVersion']);
  });
  // Empties the array in place, because the returned object shares it with the fake services.
  app.calls.length = 0;
  // `page` is a function because the spread copies the page of this moment, which would be out of
  // date after a navigation.
  return { ...app, controller, end, page: () => app.page };
}

describe('the terms on the login page', () => {
  // `satisfies` makes the compiler reject a name that the controller doesn't have, while `as
  // const` keeps the exact names for the call below.
  const loginMethods = [
    'loginWithSimCard',
    'loginWithPassword',
    'loginWithWechat',
    'loginWithQq',
  ] as const satisfies (keyof LoginMainController)[];

  it.each(loginMethods)('must be accepted before %s starts a login', async (method) => {
    const { controller, calls, page } = await openLoginPage();
    // Not awaited yet, because the promise stays open until the sheet is closed.
    const login = controller[method]();
    expect(navigator.top?.kind).toBe('sheet');
    navigator.back();
    await login;
    expect(calls).toEqual([]);
    expect(page()[0]).toBe('/login_login_main');
  });

  it('can be accepted in a dialog without logging the user in', async () => {
    const { controller, calls } = await openLoginPage();
    const login = controller.loginWithSimCard();
    // Closes the sheet with true, as its button does. The login itself doesn't run, so the call
    // list stays empty until the user taps again.
    navigator.close(undefined, true);
    await login;
    expect(controller.hasAgreed).toBe(true);
    expect(calls).toEqual([]);
  });

  it('don’t block any login method after the user has accepted them', async () => {
    const { controller, calls, page } = await openLoginPage();
    controller.setAgreed(true);
    await controller.loginWithSimCard();
    await controller.loginWithWechat();
    expect(calls).toEqual(['carrier', 'WeChat']);
    // Comes last because it leaves the login page.
    await controller.loginWithPassword();
    expect(page()).toEqual(['/login_login_mobile', { loginByPassword: true }]);
  });
});

type LoginPage = Awaited<ReturnType<typeof openLoginPage>>;

async function authorizeWeChat({ controller, sdk }: LoginPage) {
  await controller.loginWithWechat();
  sdk.weChat.emit({ errCode: 0, code: 'c' });
}

async function authorizeQq({ controller, sdk }: LoginPage) {
  await controller.loginWithQq();
  sdk.qq.emit({ ret: 0, openid: 'open-9' });
}

// The carrier's event needs no tap first, because the controller listens from the moment the page
// opens. The other two go through their login methods, which need the accepted terms.
it.each<[string, (page: LoginPage) => unknown]>([
  ['the carrier', ({ sdk }) => sdk.carrier.emit({ ret: carrierProof })],
  ['WeChat', authorizeWeChat],
  ['QQ', authorizeQq],
])('a login through %s succeeds even if the server’s first response is lost', async (vendor, authorize) => {
  // Each case needs its own token, because calls of the same session are throttled.
  const user = { userId: 9, status: UserStatus.NormalUser, token: `token from ${vendor}` };
  // Throws on the first call only. Later calls return undefined, so `logIn` goes on to return the
  // user, and the home page can be reached only if the request is sent again.
  const loseFirstResponse = vi.fn().mockImplementationOnce(() => {
    throw new ConnectError('', Code.DeadlineExceeded);
  });
  const logIn = () => {
    loseFirstResponse();
    return user;
  };
  const app = await openLoginPage({ loginBySec: logIn, loginByWechat: logIn, loginByQQ: logIn });
  app.controller.setAgreed(true);
  await authorize(app);
  await vi.waitFor(() => expect(app.page()[0]).toBe('/'));
  app.end();
});

it('a login with a new WeChat account asks for a phone number', async () => {
  // The status leads to the page for adding a phone number, and the open ID travels there as
  // `identity`.
  const loginByWechat = () =>
    create(LoginConnectReplySchema, { status: UserStatus.UnsetPhoneNumber, openId: 'open-9' });
  const app = await openLoginPage({ loginByWechat });
  app.controller.setAgreed(true);
  await authorizeWeChat(app);
  await vi.waitFor(() =>
    expect(app.page()).toEqual(['/login_login_bind', { channel: ConnectChannel.WECHAT, identity: 'open-9' }]),
  );
  app.end();
});

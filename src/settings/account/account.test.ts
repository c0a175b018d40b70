/*
 * Tests the account settings and the deletion of an account against a test server whose replies
 * each test chooses. A test signs in, drives a controller directly instead of rendering its page,
 * and answers dialogs by closing the top layer of the shared navigator with a value. Because an
 * action waits for its dialog, its promise is kept, the dialog is closed, and only then is the
 * promise awaited. Fake timers let the tests jump over the countdown and other delays.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startTestAccount } from '@/account/testAccount';
import { UserConnect as UserConnectApi } from '@/api/client/user';
import { UserBanType, UserConnect } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { AccountSettingsController } from './AccountSettingsController';
import { DeleteAccountController } from './DeleteAccountController';

// With `shouldAdvanceTime` the fake clock also moves along with real time, so code that waits on a
// timer gets on even where a test doesn't advance the clock itself.
beforeEach(() => vi.useFakeTimers({ shouldAdvanceTime: true }));
// The navigator is shared by all tests here, so a dialog left open would be taken for the top
// layer by the next test.
afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
  vi.useRealTimers();
});

/**
 * After a timeout the client can't tell whether the server has carried out the request. The return
 * type is `object` so that mocks made from this function also accept replies that succeed.
 */
const timeout = (): object => {
  throw new ConnectError('', Code.DeadlineExceeded);
};
const sessionEnded = (): object => {
  throw new ConnectError('', Code.Unauthenticated);
};

/** Goes through the page's steps and confirms. */
async function deleteAccount(services: Services) {
  // The countdown is skipped, because `delete` itself only requires a reason. The countdown merely
  // disables the button on the page.
  const deletion = new DeleteAccountController(services, () => {});
  deletion.choose('leaveReasonPrivacy');
  const deleting = deletion.delete();
  // The dialog opens only after the ban check has been answered, so it has to be waited for.
  // Closing it with `true` confirms.
  await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'), 5000);
  navigator.close(navigator.top, true);
  await deleting;
}

type Options = Parameters<typeof startTestAccount>[0];

/**
 * The options are spread last and replace whole entries: a test that passes `replies` must give
 * the complete profile again.
 */
const signIn = (options: Options = {}) =>
  startTestAccount({
    preferences: { token: crypto.randomUUID(), user_status: 1 },
    replies: { profile: { userId: 9, imUid: 'quon-9', phone: '13800138000' } },
    ...options,
  });

// Characters four to seven are replaced and the rest is kept, so twelve digits end in five visible
// ones. A number with ten digits or none is masked completely.
it.each([
  ['13800138000', '138****8000'],
  ['138001380001', '138****80001'],
  ['1380013800', '***********'],
  ['', '***********'],
])('shows the number %s as %s', async (phone, shown) => {
  const { services } = await signIn({ replies: { profile: { userId: 9, imUid: 'quon-9', phone } } });
  expect(new AccountSettingsController(services).maskedPhone).toBe(shown);
});

it('links a WeChat account only once, unlinks QQ after a confirmation, and explains that Apple needs iOS', async () => {
  const bindWechat = vi.fn(() => ({}));
  const unbind = vi.fn(() => ({}));
  // Only the first call times out. QQ replies just once below, so the link must come about without
  // another tap by the user.
  const bindQQ = vi
    .fn(() => ({}))
    .mockImplementationOnce(() => {
      throw new ConnectError('timeout', Code.DeadlineExceeded);
    });
  const phone = await signIn({
    otherServices: (router) =>
      router.service(UserConnect, { getConnectInfo: () => ({ bindQq: true }), bindWechat, bindQQ, unbind }),
  });
  const { controller: account, end } = openController(() => new AccountSettingsController(phone.services));
  await vi.waitFor(() => expect(account.isLinked('bindQq')).toBe(true));
  await vi.waitFor(async () => {
    await account.toggle('bindWechat', '微信');
    expect(phone.calls).toContain('WeChat');
  });
  // The same reply is delivered twice, but its code may be sent to the server only once.
  for (let delivery = 0; delivery < 2; delivery++) phone.sdk.weChat.emit({ errCode: 0, code: 'c' });
  await vi.waitFor(() => expect(account.isLinked('bindWechat')).toBe(true));
  expect(bindWechat).toHaveBeenCalledOnce();

  // Awaiting this at once would hang, since it waits for the answer to the dialog. The list is
  // already loaded, so the dialog is open as soon as the call returns.
  const unlinking = account.toggle('bindQq', 'QQ');
  navigator.close(navigator.top, true);
  await unlinking;
  expect([account.isLinked('bindQq'), unbind.mock.calls.length]).toEqual([false, 1]);
  phone.sdk.qq.emit({ ret: 0, openid: 'q' });
  await vi.waitFor(() => expect(account.isLinked('bindQq')).toBe(true));
  await account.toggle('bindApple', 'Apple');
  expect(phone.toast).toBe('仅支持iOS设备');
  end();
});

it('waits for the list of linked accounts before it asks to unlink one', async () => {
  // Does nothing until the request arrives, which replaces it with a function that sends the
  // reply.
  let answer = () => {};
  const getConnectInfo = () =>
    new Promise<object>((resolve) => {
      answer = () => resolve({ bindApple: true });
    });
  const phone = await signIn({ otherServices: (router) => router.service(UserConnect, { getConnectInfo }) });
  const { controller: account, end } = openController(() => new AccountSettingsController(phone.services));
  // Two taps during loading must lead to a single dialog, not to two on top of each other.
  const unlinking = [account.toggle('bindApple', 'Apple'), account.toggle('bindApple', 'Apple')];
  // Gives the request time to reach the server, so that `answer` is the real one, and a dialog
  // that opens too early time to show up.
  await vi.advanceTimersByTimeAsync(100);
  const dialogs = () => navigator.openLayers.filter(({ kind }) => kind === 'dialog').length;
  expect(dialogs()).toBe(0);
  answer();
  await vi.waitFor(() => expect(dialogs()).toBe(1));
  navigator.close();
  await Promise.all(unlinking);
  end();
});

it('doesn’t open WeChat if the list of linked accounts failed to load, and retries on the next tap', async () => {
  let isReachable = false;
  const getConnectInfo = () => {
    if (!isReachable) throw new ConnectError('offline', Code.Unavailable);
    return { bindWechat: true };
  };
  const phone = await signIn({ otherServices: (router) => router.service(UserConnect, { getConnectInfo }) });
  const { controller: account, end } = openController(() => new AccountSettingsController(phone.services));
  await vi.waitFor(() => expect(account.hasFailed).toBe(true));
  // Without the list it is unknown whether this tap should link or unlink, so the user gets a
  // message and WeChat stays closed.
  await account.toggle('bindWechat', '微信');
  expect([phone.toast, phone.calls.includes('WeChat')]).toEqual([t('serviceUnavailable'), false]);
  isReachable = true;
  // This tap loads the list again. It says that WeChat is linked, so a question about unlinking
  // appears.
  const unlinking = account.toggle('bindWechat', '微信');
  await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'));
  navigator.close();
  await unlinking;
  end();
});

it('deletes the account after 30 seconds and a last confirmation, unless the user is banned', async () => {
  // The server handler reads this array on each request, so emptying it later lifts the ban.
  const bans: object[] = [
    { banType: UserBanType.BAN_IM, isBan: true, reason: '刷屏', endTime: '2027-01-09' },
  ];
  const refuse = () => {
    throw new ConnectError('现在不行', Code.FailedPrecondition);
  };
  const deregister = vi.fn<(request: object) => object>(refuse);
  const { services, calls } = await signIn({
    user: { getBanInfoList: () => ({ list: bans }), deregister },
  });
  const leave = vi.fn();
  const deletion = new DeleteAccountController(services, leave);
  // No reason has been chosen yet, so this must neither show the notice nor start the countdown.
  deletion.showNotice();
  expect(deletion.showsNotice).toBe(false);
  deletion.choose('leaveReasonOther');
  deletion.setOtherReason('搬家');
  deletion.showNotice();
  // The countdown must not depend on the phone's clock.
  vi.setSystemTime(Date.now() + 3_600_000);
  // One second remains of 30, and rounding up gives 1. Another second later the result is 0.
  await vi.advanceTimersByTimeAsync(29_000);
  expect(deletion.secondsLeft).toBe(1);
  await vi.advanceTimersByTimeAsync(1000);
  expect(deletion.secondsLeft).toBe(0);

  const dialogCloses = async (answer?: boolean) => {
    await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'), 5000);
    navigator.close(navigator.top, answer);
  };
  const refused = deletion.delete();
  // This is the message about the ban, not a question. Once it is closed, the controller leaves
  // the page without having sent a request to delete.
  await dialogCloses();
  await refused;
  expect([leave.mock.calls.length, deregister.mock.calls.length]).toEqual([1, 0]);

  bans.length = 0;
  await vi.advanceTimersByTimeAsync(3000);
  // The server refuses the first attempt, so the token stays. The mock is then switched to
  // success, and the second attempt clears the token.
  for (let attempt = 0; attempt < 2; attempt++) {
    deletion.choose(attempt === 0 ? 'leaveReasonPrivacy' : 'leaveReasonOther');
    const deleting = deletion.delete();
    await dialogCloses(true);
    await deleting;
    expect(services.currentUser.token === '').toBe(attempt === 1);
    deregister.mockImplementation(() => ({}));
  }
  // The text is sent only with "Other reason".
  expect(deregister.mock.calls.map(([request]) => request)).toMatchObject([
    { personalReason: '' },
    { reason: '其它原因', personalReason: '搬家' },
  ]);
  // A deletion must not be followed by a separate request to log out.
  expect(calls).not.toContain('Logout');
  await vi.advanceTimersByTimeAsync(2000);
  expect(navigator.top?.props).toMatchObject({ info: '账号已注销' });
  deletion.close();
});

// Each list holds the replies to the attempts to delete, in order. In the first case the retry
// itself shows that the account is gone; in the second both attempts time out, and only a later,
// unrelated request shows it.
it.each([
  ['the retry finds the session ended', [timeout, sessionEnded]],
  ['another request finds the session ended', [timeout, timeout]],
])(
  'reports the account as deleted and removes its drafts if the response gets lost and %s',
  async (_, replies) => {
    const deregister = vi.fn(timeout);
    for (const reply of replies) deregister.mockImplementationOnce(reply);
    const getConnectInfo = vi.fn(sessionEnded);
    const { services } = await signIn({
      user: { getBanInfoList: () => ({}), deregister },
      otherServices: (router) => router.service(UserConnect, { getConnectInfo }),
    });
    const { store, currentUser } = services;
    // The key is taken while the user is still signed in, so that the same entry can be looked up
    // after the deletion.
    const draftKey = currentUser.unsentKey('bio_text');
    await store.setString(draftKey, '喜欢爬山');
    await deleteAccount(services);
    await UserConnectApi.getConnectInfo();
    await vi.advanceTimersByTimeAsync(3000);
    expect(navigator.top?.props).toMatchObject({ info: '账号已注销' });
    expect([currentUser.token, store.has(draftKey)]).toEqual(['', false]);
  },
);

// A refusal is a definite answer, unlike a timeout. The end of the session must therefore count as
// an ordinary expiry, after which the user may sign in again and find the drafts.
it('keeps the drafts if the server refuses to delete the account and the session expires later', async () => {
  const { services } = await signIn({
    user: {
      getBanInfoList: () => ({}),
      deregister() {
        throw new ConnectError('现在不行', Code.FailedPrecondition);
      },
    },
    otherServices: (router) => router.service(UserConnect, { getConnectInfo: sessionEnded }),
  });
  const draftKey = services.currentUser.unsentKey('bio_text');
  await services.store.setString(draftKey, '喜欢爬山');
  await deleteAccount(services);
  await UserConnectApi.getConnectInfo();
  await vi.advanceTimersByTimeAsync(3000);
  expect(navigator.top?.props).toMatchObject({ info: t('loginExpired') });
  expect(services.store.has(draftKey)).toBe(true);
});

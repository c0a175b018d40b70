/*
 * Tests the account settings with a simulated server and simulated vendor SDKs. A test chooses how
 * the server answers requests about links, taps an account through `toggle`, and plays the other
 * side: it emits the vendor's authorization event or closes the dialog with an answer. Taps that
 * lead to a dialog are awaited only after the dialog has been closed, because `toggle` doesn't
 * finish before that.
 */
import { Code, ConnectError, type ServiceImpl } from '@connectrpc/connect';
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { UserConnect } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { t } from '@/app/texts/texts';
import { startTestLogin } from '@/test/testAccount';
import { AccountSettingsController } from './AccountSettingsController';

// The navigator is shared by the tests, so a dialog left open by a failed test would be counted in
// the next one.
afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
});

/** Opens the account settings of a user. `server` handles the requests about linked accounts. */
async function openAccountSettings(server: Partial<ServiceImpl<typeof UserConnect>>) {
  const app = await startTestLogin({
    preferences: { token: 'token-9', user_status: 1 },
    replies: { profile: { userId: 9, imUid: 'quon-9' } },
    otherServices: (router) => router.service(UserConnect, server),
  });
  const { controller: account, end } = openController(() => new AccountSettingsController(app.services));
  onTestFinished(end);
  return { app, account };
}

const openDialogs = () => navigator.openLayers.filter(({ kind }) => kind === 'dialog');

describe('the phone number in the account settings', () => {
  // The first three digits and everything from the eighth on stay visible, so a twelfth digit
  // makes the end longer: 138001380001 ends in 80001. A number with fewer than eleven digits is
  // hidden completely, because the visible parts could reveal nearly all of it.
  it.each([
    ['13800138000', '138****8000'],
    ['138001380001', '138****80001'],
    ['1380013800', '***********'],
    ['', '***********'],
  ])('%j is shown as %s', async (phoneNumber, shown) => {
    const { services } = await startTestLogin({
      preferences: { token: 'token-9', user_status: 1 },
      replies: { profile: { userId: 9, imUid: 'quon-9', phone: phoneNumber } },
    });
    expect(new AccountSettingsController(services).maskedPhone).toBe(shown);
  });
});

describe('linking an account', () => {
  // The reply without fields means that nothing is linked, so the tap goes on to the
  // authorization. Both events are emitted in the same turn, before the server can have answered
  // the first request.
  it('sends one request, even if WeChat reports the authorization twice', async () => {
    const bindWechat = vi.fn(() => ({}));
    const { app, account } = await openAccountSettings({ getConnectInfo: () => ({}), bindWechat });
    await account.toggle('bindWechat', '微信');
    expect(app.calls).toContain('WeChat');
    app.sdk.weChat.emit({ errCode: 0, code: 'c' });
    app.sdk.weChat.emit({ errCode: 0, code: 'c' });
    await vi.waitFor(() => expect(account.isLinked('bindWechat')).toBe(true));
    expect(bindWechat).toHaveBeenCalledOnce();
  });

  it('is retried automatically if the first request times out', async () => {
    // The first call times out, and later calls succeed.
    const bindQQ = vi
      .fn(() => ({}))
      .mockImplementationOnce(() => {
        throw new ConnectError('timeout', Code.DeadlineExceeded);
      });
    const { app, account } = await openAccountSettings({ getConnectInfo: () => ({}), bindQQ });
    // Waiting for the unlinked state first proves that the later change to true comes from linking
    // and not from loading.
    await vi.waitFor(() => expect(account.isLinked('bindQq')).toBe(false));
    await account.toggle('bindQq', 'QQ');
    app.sdk.qq.emit({ ret: 0, openid: 'q' });
    await vi.waitFor(() => expect(account.isLinked('bindQq')).toBe(true));
  });

  it('shows that an Apple account can be linked only on an Apple device', async () => {
    const { app, account } = await openAccountSettings({ getConnectInfo: () => ({}) });
    await account.toggle('bindApple', 'Apple');
    expect(app.toast).toBe(t('iosOnly'));
  });
});

describe('unlinking an account', () => {
  it.each([
    ['happens once the user has confirmed it', true],
    ['doesn’t happen if the user cancels it', false],
  ])('%s', async (_, isConfirmed) => {
    const unbind = vi.fn(() => ({}));
    const { account } = await openAccountSettings({ getConnectInfo: () => ({ bindQq: true }), unbind });
    await vi.waitFor(() => expect(account.isLinked('bindQq')).toBe(true));
    // Not awaited yet, because the tap waits for the dialog that the test has still to answer.
    const unlinking = account.toggle('bindQq', 'QQ');
    await vi.waitFor(() => expect(openDialogs()).toHaveLength(1));
    expect(unbind).not.toHaveBeenCalled();
    // The second argument becomes the dialog's answer.
    navigator.close(navigator.top, isConfirmed);
    await unlinking;
    expect(account.isLinked('bindQq')).toBe(!isConfirmed);
    expect(unbind).toHaveBeenCalledTimes(isConfirmed ? 1 : 0);
  });

  it('asks for confirmation only once after a double tap', async () => {
    // Holds back the server's reply until the test calls this function. It gets its real content
    // when the request arrives, which is why the test waits for the request before it uses it.
    let sendLinks = () => {};
    const getConnectInfo = vi.fn(
      () =>
        new Promise<object>((resolve) => {
          sendLinks = () => resolve({ bindApple: true });
        }),
    );
    const { account } = await openAccountSettings({ getConnectInfo });
    const taps = [account.toggle('bindApple', 'Apple'), account.toggle('bindApple', 'Apple')];
    await vi.waitFor(() => expect(getConnectInfo).toHaveBeenCalled());
    // As long as the links are unknown, `toggle` can't tell whether to link or to unlink, so
    // neither tap may open a dialog.
    expect(openDialogs()).toEqual([]);

    sendLinks();
    await vi.waitFor(() => expect(openDialogs()).toHaveLength(1));
    navigator.close();
    await Promise.all(taps);
    // The second tap found the links still undefined and gave up. If it had waited for them too, a
    // second dialog would be open here.
    expect(openDialogs()).toEqual([]);
  });
});

describe('a tap on an account while the server can’t be reached', () => {
  async function tapOffline() {
    // An object that the test keeps, so that it can bring the server back after the page has been
    // opened.
    const server = { isReachable: false };
    const { app, account } = await openAccountSettings({
      getConnectInfo() {
        if (!server.isReachable) throw new ConnectError('offline', Code.Unavailable);
        return { bindWechat: true };
      },
    });
    // The first load must have failed before the tap, so that the tap has to load the links again.
    await vi.waitFor(() => expect(account.hasFailed).toBe(true));
    await account.toggle('bindWechat', '微信');
    return { server, app, account };
  }

  it('shows an error instead of opening WeChat', async () => {
    const { app } = await tapOffline();
    expect(app.toast).toBe(t('serviceUnavailable'));
    expect(app.calls).not.toContain('WeChat');
  });

  it('can be repeated once the server is back, and then offers to unlink the account', async () => {
    const { server, account } = await tapOffline();
    server.isReachable = true;
    const unlinking = account.toggle('bindWechat', '微信');
    await vi.waitFor(() => expect(openDialogs()).toHaveLength(1));
    navigator.close();
    await unlinking;
  });
});

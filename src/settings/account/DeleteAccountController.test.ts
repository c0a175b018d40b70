/*
 * Tests the deletion of an account up to the logout that follows it. The central question is what
 * a missing answer means: a refusal leaves the account and the session alone, but a timeout leaves
 * the outcome open until some request finds that the session has ended, which then counts as a
 * successful deletion. Each test chooses how the server answers, chooses a reason, answers the
 * dialog and then looks at the login, the draft and the explanation on the login page.
 */
import { Code, ConnectError } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { UserConnect as UserConnectApi } from '@/api/client/user';
import { UserBanType, UserConnect } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { startTestLogin } from '@/test/testAccount';
import { overlay } from '@/ui_kit/feedback/overlay';
import { DeleteAccountController } from './DeleteAccountController';

// The fake clock also moves along with real time, so ordinary waiting works, while a test can
// still skip long delays.
beforeEach(() => vi.useFakeTimers({ shouldAdvanceTime: true }));
// The navigator outlives a test, so dialogs and login pages have to be closed before the next one
// starts.
afterEach(() => {
  for (const layer of navigator.openLayers) navigator.close(layer);
  vi.useRealTimers();
});

/**
 * The server has answered and said no, so the account certainly still exists.
 */
const refuse = (): object => {
  throw new ConnectError('现在不行', Code.FailedPrecondition);
};
/**
 * The request may or may not have taken effect before the time ran out.
 */
const timeOut = (): object => {
  throw new ConnectError('', Code.DeadlineExceeded);
};
/**
 * The server no longer accepts the session. After a deletion that timed out, this is the sign that
 * it succeeded.
 */
const endSession = (): object => {
  throw new ConnectError('', Code.Unauthenticated);
};

interface TestServer {
  /** Handles the request to delete the account. */
  deregister: (request: object) => object;
  /**
   * A promise lets a test hold back the reply to the check for bans. Without this field, the user
   * has no bans.
   */
  bans?: object[] | Promise<object[]>;
}

/** Starts the app for a user with an unsent draft, and opens the page to delete the account. */
async function openDeletion({ deregister, bans = [] }: TestServer) {
  const { services, calls } = await startTestLogin({
    // Each test needs its own token, because the API client remembers the last session that has ended.
    preferences: { token: crypto.randomUUID(), user_status: 1 },
    replies: { profile: { userId: 9, imUid: 'quon-9' } },
    user: { getBanInfoList: async () => ({ list: await bans }), deregister },
    // Any other request finds out that the session has ended.
    otherServices: (router) => router.service(UserConnect, { getConnectInfo: endSession }),
  });
  const { store, currentUser } = services;
  // The draft is stored under a key of this user. Whether it survives shows if the app treated the
  // logout as a deletion or as an ordinary end of the session.
  const draftKey = currentUser.unsentKey('bio_text');
  await store.setString(draftKey, '喜欢爬山');
  const leave = vi.fn();
  const deletion = new DeleteAccountController(services, leave);
  onTestFinished(() => deletion.close());
  return {
    services,
    deletion,
    leave,
    calls,
    isLoggedIn: () => currentUser.token !== '',
    hasDraft: () => store.has(draftKey),
    // Goes through the app's own API client, so that the app itself notices the ended session.
    sendOtherRequest: () => UserConnectApi.getConnectInfo(),
  };
}

/**
 * Waits for a dialog on top and closes it with the given answer. Without an argument, the dialog
 * is closed unanswered.
 */
async function answerDialog(isConfirmed?: boolean) {
  await vi.waitFor(() => expect(navigator.top?.kind).toBe('dialog'));
  navigator.close(navigator.top, isConfirmed);
}

async function confirmDeletion(deletion: DeleteAccountController) {
  // Awaiting the deletion here would block the test, because it waits for the dialog that is
  // answered on the next line.
  const deleting = deletion.delete();
  await answerDialog(true);
  await deleting;
}

/** Waits until the login page shows why the user was logged out. A loading indicator appears first. */
const untilLogoutExplained = (info: string) =>
  vi.waitFor(async () => {
    // Each attempt moves the fake clock by half a second, so the delays before the login page pass
    // quickly.
    await vi.advanceTimersByTimeAsync(500);
    expect(navigator.top?.props).toMatchObject({ info });
  });

describe('the notice before an account is deleted', () => {
  it('appears only after the user has chosen a reason', async () => {
    const { deletion } = await openDeletion({ deregister: refuse });
    // Without a reason, this call has no effect.
    deletion.showNotice();
    expect(deletion.showsNotice).toBe(false);
    deletion.choose('leaveReasonPrivacy');
    deletion.showNotice();
    expect(deletion.showsNotice).toBe(true);
  });

  it('counts down 30 seconds, even if the phone’s clock is changed', async () => {
    const { deletion } = await openDeletion({ deregister: refuse });
    deletion.choose('leaveReasonPrivacy');
    deletion.showNotice();
    // Moves the date by an hour without running timers. A countdown based on the date would now be
    // at zero, but after 29 of its 30 seconds this one must still show 1.
    vi.setSystemTime(Date.now() + 3_600_000);
    await vi.advanceTimersByTimeAsync(29_000);
    expect(deletion.secondsLeft).toBe(1);
    await vi.advanceTimersByTimeAsync(1000);
    expect(deletion.secondsLeft).toBe(0);
  });
});

describe('deleting an account', () => {
  it('logs the user out without a logout request, because the session has already ended', async () => {
    const { deletion, calls, isLoggedIn } = await openDeletion({ deregister: () => ({}) });
    deletion.choose('leaveReasonPrivacy');
    await confirmDeletion(deletion);
    expect(isLoggedIn()).toBe(false);
    expect(calls).not.toContain('Logout');
    await untilLogoutExplained(t('accountDeleted'));
  });

  it('isn’t offered to the next user if the user is logged out during the check for bans', async () => {
    // Keeps the check for bans pending until the next user has logged in.
    const bans = createDeferred<object[]>();
    const { services, deletion, calls } = await openDeletion({ deregister: refuse, bans: bans.promise });
    const { currentUser } = services;
    deletion.choose('leaveReasonPrivacy');
    void deletion.delete();
    // The logout has to fall into the running check, so the test first makes sure that the check
    // has begun.
    await vi.waitFor(() => expect(calls).toContain('GetBanInfoList'));
    await currentUser.logout({ message: 'expired' });
    await untilLogoutExplained('expired');
    await currentUser.setToken('token of the next user');
    bans.resolve([]);
    await vi.advanceTimersByTimeAsync(1000);
    // With the bans resolved, the old deletion could go on. The login page being the sole layer
    // shows that it stopped without asking the next user.
    expect(navigator.openLayers).toMatchObject([{ name: '/login_login_main' }]);
  });

  it('sends the custom reason text only if "Other reason" is selected', async () => {
    // A refusal keeps the user logged in, so the same controller can send a second deletion with
    // another reason.
    const deregister = vi.fn(refuse);
    const { deletion } = await openDeletion({ deregister });
    deletion.choose('leaveReasonOther');
    deletion.setOtherReason('搬家');
    await confirmDeletion(deletion);
    expect(deregister).toHaveBeenLastCalledWith(
      expect.objectContaining({ reason: t('leaveReasonOther'), personalReason: '搬家' }),
      expect.anything(),
    );

    // The text typed earlier is still set in the controller, but it belongs to the other reason
    // and mustn't be sent with this one.
    deletion.choose('leaveReasonPrivacy');
    await confirmDeletion(deletion);
    expect(deregister).toHaveBeenLastCalledWith(
      expect.objectContaining({ reason: t('leaveReasonPrivacy'), personalReason: '' }),
      expect.anything(),
    );
  });

  it('is impossible while the user is banned', async () => {
    const deregister = vi.fn(refuse);
    const ban = { banType: UserBanType.BAN_IM, isBan: true, reason: '刷屏', endTime: '2027-01-09' };
    const { deletion, leave } = await openDeletion({ deregister, bans: [ban] });
    deletion.choose('leaveReasonPrivacy');
    const deleting = deletion.delete();
    // This dialog is about the ban, not a confirmation. After it is closed, the page is left and
    // no deletion is requested.
    await answerDialog();
    await deleting;
    expect(leave).toHaveBeenCalledOnce();
    expect(deregister).not.toHaveBeenCalled();
  });

  it('stops with an error message if the app can’t check whether the user is banned', async () => {
    const { services, deletion } = await openDeletion({ deregister: refuse });
    vi.spyOn(services.bans, 'findActive').mockRejectedValue(new Error('The cache can’t be read.'));
    deletion.choose('leaveReasonPrivacy');
    void deletion.delete();
    // Gives a dialog enough time to appear, so that its absence below means something.
    await vi.advanceTimersByTimeAsync(1000);
    expect(overlay.toast?.text).toBe(t('errorOccurred'));
    expect(navigator.openLayers.filter(({ kind }) => kind === 'dialog')).toEqual([]);
  });

  it('keeps the user logged in if the server refuses the deletion', async () => {
    const { deletion, isLoggedIn } = await openDeletion({ deregister: refuse });
    deletion.choose('leaveReasonPrivacy');
    await confirmDeletion(deletion);
    expect(isLoggedIn()).toBe(true);
  });

  it('keeps the user’s drafts if the server refuses the deletion', async () => {
    const { deletion, hasDraft, sendOtherRequest } = await openDeletion({ deregister: refuse });
    deletion.choose('leaveReasonPrivacy');
    await confirmDeletion(deletion);
    // The session ends after the refusal. The app mustn't take this for a late success of the
    // deletion, so it reports an expired login and keeps the draft.
    await sendOtherRequest();
    await untilLogoutExplained(t('loginExpired'));
    expect(hasDraft()).toBe(true);
  });
});

describe('deleting an account without a response from the server', () => {
  // In the first case, the deletion request times out and its retry finds the session ended. In
  // the second, the first two attempts time out, and the unrelated request sent afterwards finds
  // it out.
  it.each([
    ['a retry', [timeOut, endSession]],
    ['another request', [timeOut, timeOut]],
  ])('succeeds if %s shows that the session has ended', async (_, responses) => {
    const deregister = vi.fn(timeOut);
    // The responses are used up in order, one per attempt. Any further attempt falls back to a
    // timeout.
    for (const respond of responses) deregister.mockImplementationOnce(respond);
    const { deletion, isLoggedIn, hasDraft, sendOtherRequest } = await openDeletion({ deregister });
    deletion.choose('leaveReasonPrivacy');
    await confirmDeletion(deletion);
    await sendOtherRequest();
    expect(overlay.toast?.text).toBe(t('accountDeleted'));
    await untilLogoutExplained(t('accountDeleted'));
    expect(isLoggedIn()).toBe(false);
    // Unlike after an expired login, the user won't come back to this account, so the draft is
    // removed too.
    expect(hasDraft()).toBe(false);
  });
});

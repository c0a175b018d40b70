/*
 * Runs whole logouts in an app from `startTestApp`, with handlers in place of the server, and then
 * checks the storage tables, the recorded calls and the open page. The signed-in user has the id
 * 7, the token `token-7` and the IM uid `quon-7`, while keys that begin with `8_` or `quon-8_`
 * belong to another account. To imitate an app that is closed during a logout, a test blocks one
 * step with a promise that never settles, and then starts a second app from a copy of the first
 * one's tables.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { FeedPost } from '@/api/client/feed';
import { Search } from '@/api/client/search';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { User, UserBanType, UserMetaExtendedSchema } from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { createDeferred } from '../createDeferred';
import { navigator } from '../navigation/Navigator';
import { mutationQueueOf } from '../sync/MutationQueue';
import { t } from '../texts/texts';
import { readTable, signedIn, startFakeClockAndOpenRoot } from './testSession';

/** The message with which the server ends an expired session. */
const SESSION_EXPIRED = '登录已过期';

beforeEach(startFakeClockAndOpenRoot);
afterEach(() => {
  // Fake timers would otherwise stay installed for whatever runs next in the same worker.
  vi.useRealTimers();
});

describe('a logout', () => {
  // Answers a logout with success. A test that needs a failing or silent server passes its own
  // router function instead.
  const backEnd = (router: ConnectRouter) => {
    router.service(User, {
      logout: () => ({}),
      // The ban depends on the token of the request, so only user 7 is banned. If a ban still
      // shows after the logout, it comes from data of the old session.
      getBanInfoList: (_, { requestHeader }) => ({
        list: [
          { banType: UserBanType.BAN_IM, isBan: requestHeader.get('authorization') === 'Bearer token-7' },
        ],
      }),
    });
  };

  it('runs only once, even if two parts of the app start a logout at the same time', async () => {
    const { services, calls } = await startTestApp({ ...signedIn, backEnd });
    const { currentUser } = services;
    // The first call sets `loggingOut` before its first `await`, so the second one returns at
    // once. That is why the login page shows the first message and not 'again'.
    await Promise.all([
      currentUser.logout({ message: SESSION_EXPIRED }),
      currentUser.logout({ message: 'again' }),
    ]);
    expect(calls.filter((call) => call === 'Logout')).toHaveLength(1);
    // The login page opens from a timer of 2000 ms, which `logout` sets after its steps but
    // doesn't wait for.
    await vi.advanceTimersByTimeAsync(2000);
    expect(navigator.openLayers).toMatchObject([
      { name: '/login_login_main', props: { info: SESSION_EXPIRED } },
    ]);
  });

  it('hides the errors of failed requests until the login page opens', async () => {
    const { services } = await startTestApp({ ...signedIn, backEnd });
    await services.currentUser.logout({ message: SESSION_EXPIRED });
    // `logout` has resolved, but `loggingOut` stays true until the timer fires, so the indicator
    // still covers the old page.
    expect(overlay.isBlocking).toBe(true);
    expect(navigator.currentRouteName).toBe('/');
    const failedRequest = Search.getCallingTop5();
    expect(await failedRequest).toBeUndefined();
    expect(overlay.toast).toBeUndefined();

    await vi.advanceTimersByTimeAsync(2000);
    expect(overlay.isBlocking).toBe(false);
    expect(navigator.currentRouteName).toBe('/login_login_main');
    // The toast is expected to be open at the end, so it is closed here to keep it out of the next
    // test.
    onTestFinished(overlay.closeToast);
    // The same request as before, now with `loggingOut` set to false, so this time its error
    // reaches the user.
    await Search.getCallingTop5();
    expect(overlay.toast?.text).toBe(t('featureUnavailable'));
  });

  // Mixes values of the account with settings of the phone. `teenage_mode` and `theme_code` are in
  // `deviceKeys` and stay, while the draft `7_post_drafts` goes, because unsent data of a deleted
  // account doesn't survive.
  it('removes all data of the account from the phone if the account was deleted', async () => {
    const { services, tables } = await startTestApp({
      preferences: {
        ...signedIn.preferences,
        password: 'encrypted',
        phone: '13800000001',
        '7_post_drafts': '[]',
        oss_key_id: 'id',
        teenage_mode: true,
        theme_code: '2',
        '7_spark_balance': 12,
      },
      replies: { ...signedIn.replies, share_to_list: [] },
      backEnd,
    });
    const { currentUser, bans } = services;
    await bans.refresh();
    // Makes sure that the ban was loaded before the logout. Without this, the last check of the
    // test would prove nothing.
    expect((await bans.checkImBan()).isBan).toBe(true);
    await tables.im_user.write(new Map([['quon-2', '{"nickname":"林屿"}']]));
    await currentUser.logout({ isAccountDeleted: true });

    expect(currentUser).toMatchObject({
      token: '',
      loggedIn: false,
      userId: 0,
      membership: { vipLevel: 0 },
    });
    expect(await tables.protected.keys()).toEqual([]);
    const remaining = await tables.preferences.keys();
    // The avatar and the nickname are still listed, because a deletion overwrites them with empty
    // strings instead of removing them. `unfinished_logout` is missing, because it is removed as
    // the last step.
    expect(remaining.sort()).toEqual(['teenage_mode', 'theme_code', 'user_avatar', 'user_nickname']);
    expect(await tables.api_cache.keys()).toEqual([]);
    expect(await tables.im_user.keys()).toEqual([]);
    expect(services.store.getString('user_nickname')).toBe('');
    expect((await bans.checkImBan()).isBan).toBe(false);
  });

  // Unsent data is filed under two prefixes: drafts under the user id and unsent messages under
  // the IM uid. For user 7, `7_` and `quon-7_` count as their own and are removed, and the same
  // kinds of keys of user 8 stay.
  it('keeps other accounts’ drafts and unsent messages if the user’s account was deleted', async () => {
    const { services, tables } = await startTestApp({
      preferences: {
        ...signedIn.preferences,
        '7_post_drafts': '[]',
        'quon-7_unstored_messages': '[]',
        '8_post_drafts': '[]',
        'quon-8_unstored_messages': '[]',
      },
      replies: signedIn.replies,
      backEnd,
    });
    await services.currentUser.logout({ isAccountDeleted: true });
    const remaining = await tables.preferences.keys();
    expect(remaining.filter((key) => /drafts|messages/.test(key)).sort()).toEqual([
      '8_post_drafts',
      'quon-8_unstored_messages',
    ]);
  });

  /** Starts the app with two drafts (one of them with a file), a browsing history and a search filter. */
  async function startWithDrafts() {
    // Only `attached` is mentioned in a draft, so it must outlive a logout that removes `unused`.
    // The drafts are split between the key-value store and the cache, because both are cleared
    // with the same predicate.
    const app = await startTestApp({ ...signedIn, backEnd });
    const { device, store, cache } = app.services;
    const attached = await device.files.add(new Blob(['attached']));
    const unused = await device.files.add(new Blob(['unused']));
    await store.setString('7_comment_draft_10', JSON.stringify({ text: '还没说完', image: attached.path }));
    await cache.cacheReplyJson('7_profile_draft', { nickname: '浩' });
    await cache.cacheReplyJson('7_history_post', [{ post_id: 10 }]);
    await cache.cacheReplyJson('7_filter_items', { age_min: 30 });
    return { ...app, attached, unused };
  }

  // Without options the reason is 'requested', and unsent data then survives whoever owns it. The
  // file is kept only because the text of the comment draft contains its path.
  it('keeps the user’s drafts and their pictures', async () => {
    const { services, tables, attached, unused } = await startWithDrafts();
    await services.currentUser.logout();
    expect(await tables.preferences.keys()).toContain('7_comment_draft_10');
    expect(await tables.api_cache.keys()).toContain('7_profile_draft');
    expect(await services.device.files.find(attached.path)).toBeDefined();
    expect(await services.device.files.find(unused.path)).toBeUndefined();
  });

  it('removes the browsing history and the search filters unless the session has expired', async () => {
    const { services, tables } = await startWithDrafts();
    await services.currentUser.logout();
    const remaining = await tables.api_cache.keys();
    expect(remaining).not.toContain('7_history_post');
    expect(remaining).not.toContain('7_filter_items');
  });

  // A logout with a message has the reason 'sessionEnded', which keeps the history and the filters
  // if the key starts with the user's own id. `8_history_post` has the right form but the wrong
  // owner, so it goes.
  it('keeps only this user’s browsing history and search filters if the session has expired', async () => {
    const { services, tables } = await startWithDrafts();
    await services.cache.cacheReplyJson('8_history_post', [{ post_id: 11 }]);
    await services.currentUser.logout({ message: SESSION_EXPIRED });
    expect((await tables.api_cache.keys()).sort()).toEqual([
      '7_filter_items',
      '7_history_post',
      '7_profile_draft',
    ]);
  });

  // With either option, user 7's drafts aren't the leaving user's own, so they stay even when
  // account 8 is deleted. The history that the expired session left behind has to be gone by the
  // end.
  it.each([
    ['logs out', { isAccountDeleted: false }],
    ['deletes their account', { isAccountDeleted: true }],
  ])('keeps only the drafts of an expired session when the next user %s', async (_, options) => {
    const { services, tables, attached } = await startWithDrafts();
    const { currentUser, cache, device } = services;
    await currentUser.logout({ message: SESSION_EXPIRED });

    // Besides storing the token, this sets `loggingOut` back to false. The clock hasn't moved
    // since the first logout, so without it the second logout would return without doing anything.
    await currentUser.setToken('token-8');
    await currentUser.setUserId(8);
    await cache.clearExceptKept(8);
    await currentUser.logout(options);
    expect(await tables.preferences.keys()).toContain('7_comment_draft_10');
    expect(await device.files.find(attached.path)).toBeDefined();
    expect(await tables.api_cache.keys()).toEqual(['7_profile_draft']);
  });

  it('stops the caching of server replies until the next login', async () => {
    const { services, tables } = await startTestApp({ ...signedIn, backEnd });
    const { cache, currentUser } = services;
    const cacheReply = () => cache.cacheReplyJson('map_marker_list', { userList: [{ nickname: '小满' }] });
    await cacheReply();
    await currentUser.logout();
    // A reply may still arrive after the logout. Caching it now would leave data of the old
    // account on the phone.
    await cacheReply();
    await cache.writeImUsers(new Map([['quon-2', create(UserMetaExtendedSchema, { nickname: '小满' })]]));
    // A minute after the first reply was cached, the cache would save a list of its entries. The logout must
    // prevent this.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await tables.api_cache.keys()).toEqual([]);
    expect(await tables.im_user.keys()).toEqual([]);
    // A token that isn't empty opens the cache again, so the same reply is stored this time.
    await currentUser.setToken('token-8');
    await cacheReply();
    expect(await tables.api_cache.keys()).toContain('map_marker_list');
  });

  it('is completed at the next start if the app was closed during the logout', async () => {
    // The reason is 'requested', so `unfinished_logout` is stored before the callbacks run. The
    // logout then hangs in this callback and never reaches the removal of data.
    const { services, tables } = await startTestApp(signedIn);
    // This callback never ends, as if the server didn't reply.
    services.currentUser.onLogout(() => new Promise(() => {}));
    // Not awaited, because this logout never finishes. Advancing the clock gives it time to reach
    // the blocked callback.
    void services.currentUser.logout();
    await vi.advanceTimersByTimeAsync(100);
    const preferences = {
      ...(await readTable(tables.preferences)),
      '7_choices': '[]',
      phone: '13800000001',
      token: 'token-7',
    };
    // The token makes the account look signed in, but `resume` finds the unfinished logout first,
    // and `restore` then resets the controller. `7_choices` stays as unsent data, while `phone` is
    // removed.
    const restarted = await startTestApp({ ...signedIn, preferences });
    expect(restarted.services.currentUser).toMatchObject({ token: '', userId: 0 });
    const remaining = await restarted.tables.preferences.keys();
    expect(remaining.sort()).toEqual(['7_choices', 'user_avatar', 'user_nickname']);
    expect(await restarted.tables.api_cache.keys()).toEqual([]);
  });

  it('removes the drafts of a deleted account even if the app was closed during the logout', async () => {
    const preferences = {
      ...signedIn.preferences,
      '7_post_drafts': '[]',
      'quon-7_unstored_messages': '[]',
      '8_post_drafts': '[]',
    };
    const { services, tables } = await startTestApp({ ...signedIn, preferences });
    services.currentUser.onLogout(() => new Promise(() => {}));
    // The stored record contains the reason as well as both ids. The next start therefore knows
    // that the account was deleted and removes `7_post_drafts` and `quon-7_unstored_messages`,
    // which a requested logout would keep.
    void services.currentUser.logout({ isAccountDeleted: true });
    await vi.advanceTimersByTimeAsync(100);
    const stored = { ...(await readTable(tables.preferences)), token: 'token-7' };
    const restarted = await startTestApp({ ...signedIn, preferences: stored });
    expect(restarted.services.currentUser.token).toBe('');
    const remaining = await restarted.tables.preferences.keys();
    expect(remaining.sort()).toEqual(['8_post_drafts', 'user_avatar', 'user_nickname']);
    expect(restarted.services.store.getString('user_nickname')).toBe('');
  });

  it('keeps the history of an expired session even if the app was closed during the logout', async () => {
    const { services, tables } = await startWithDrafts();
    // Blocks the logout later than a callback would: the store and the cache are already cleared,
    // but `unfinished_logout` is still there.
    services.device.removePrivateFiles = () => new Promise(() => {});
    void services.currentUser.logout({ message: SESSION_EXPIRED });
    await vi.advanceTimersByTimeAsync(100);
    const restarted = await startTestApp({
      preferences: await readTable(tables.preferences),
      replies: await readTable(tables.api_cache),
    });
    // The next start repeats the whole removal and not just the missing step. It must apply the
    // stored reason 'sessionEnded' again, or the second pass would delete the history that the
    // first one kept.
    expect(restarted.calls).toContain('files removed');
    expect(await restarted.tables.api_cache.keys()).toContain('7_history_post');
  });

  it('deletes the account’s files at the next start if the logout was interrupted', async () => {
    const { services, tables } = await startTestApp(signedIn);
    services.device.removePrivateFiles = () => new Promise(() => {});
    void services.currentUser.logout({ message: SESSION_EXPIRED });
    await vi.advanceTimersByTimeAsync(100);
    // Starts without any cached replies, so the cleanup has to work from the stored record alone
    // and can't rely on a cached profile.
    const restarted = await startTestApp({ preferences: await readTable(tables.preferences) });
    expect(restarted.calls).toContain('files removed');
  });

  it('is sent to the server after a restart if the phone was offline', async () => {
    const failOffline = () => {
      throw new ConnectError('no network', Code.Unavailable);
    };
    const { services, tables } = await startTestApp({
      ...signedIn,
      // No attempt gets an answer, so the token stays in `ended_tokens`. The logout still
      // resolves, because it doesn't wait for `flush`.
      backEnd: (router) => router.service(User, { logout: failOffline }),
    });
    await services.currentUser.logout();
    expect(services.currentUser.token).toBe('');
    // The list of tokens is kept in the protected table, which is why the restart below is fed
    // from there.
    expect(await tables.preferences.keys()).not.toContain('ended_tokens');

    const endedSessions: (string | null)[] = [];
    const restarted = await startTestApp({
      preferences: { ...(await readTable(tables.protected)), token: 'token-8' },
      // Refuses the old token. A refusal is an answer too, so the token must leave the list
      // instead of being sent again.
      backEnd: (router) =>
        router.service(User, {
          logout(_, { requestHeader }) {
            endedSessions.push(requestHeader.get('authorization'));
            // The session has expired in the meantime.
            throw new ConnectError('', Code.Unauthenticated);
          },
        }),
    });
    // Polls, because the start of the app doesn't wait for the server to hear of old logouts.
    await vi.waitFor(() => expect(restarted.services.store.getStringList('ended_tokens')).toEqual([]));
    expect(endedSessions).toEqual(['Bearer token-7']);
    // The refusal concerns `token-7` only and must not log out the user who is signed in now.
    expect(restarted.services.currentUser.token).toBe('token-8');
  });

  it('finishes if the server doesn’t answer the user’s last changes', async () => {
    const neverReply = () => new Promise<object>(() => {});
    const { services } = await startTestApp({
      ...signedIn,
      backEnd: (router) => router.service(Post, { likePost: neverReply }),
    });
    // The logout starts while the change is still inside its debounce time of two seconds, so the
    // like hasn't been sent yet.
    void mutationQueueOf(services).mutate('like', 1, { from: false, to: true, debounceMs: 2000 });
    void services.currentUser.logout();
    // The reply never comes, so the token can only become empty if the logout stops waiting for
    // it. The like then remains in `7_choices`, where it survives as unsent data.
    await vi.advanceTimersByTimeAsync(11_000);
    expect(services.currentUser.token).toBe('');
    expect(services.store.getString('7_choices')).toContain('like');
  });

  it('cancels requests that the server hasn’t answered, so that no reply reaches the next user', async () => {
    const reply = createDeferred<object>();
    const { services } = await startTestApp({
      ...signedIn,
      backEnd: (router) => {
        backEnd(router);
        // The promise is never resolved, so the request can end only by being cancelled.
        router.service(Post, { getDetail: () => reply.promise });
      },
    });
    const received = vi.fn();
    void FeedPost.getDetail(10).then(received);
    await services.currentUser.logout();
    // `cancelRequests` ends the call during the logout, and the caller gets `undefined` instead of
    // a reply. No toast appears, because `loggingOut` is still true.
    expect(received).toHaveBeenCalledExactlyOnceWith(undefined);
    expect(overlay.toast).toBeUndefined();
  });

  it('isn’t sent to the server if the account was deleted', async () => {
    const { services, calls } = await startTestApp({ ...signedIn, backEnd });
    await services.currentUser.logout({ isAccountDeleted: true });
    // For a deleted account the token is never added to the pending logouts, so `flush` has
    // nothing to send.
    expect(calls).not.toContain('Logout');
  });

  it('succeeds even if an `onLogout` callback throws an error', async () => {
    const { services, calls } = await startTestApp({ ...signedIn, backEnd });
    // `attempt` awaits each callback, so a rejected promise is caught and reported just like a
    // thrown error, and the removal of data still follows.
    services.currentUser.onLogout(() => Promise.reject(new Error('database is closed')));
    await services.currentUser.logout();
    expect(services.store.getString('token')).toBe('');
    expect(calls).toContain('crash: database is closed');
  });
});

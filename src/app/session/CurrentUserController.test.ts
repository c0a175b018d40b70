import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Search } from '@/api/client/search';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { User, UserBanType } from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { navigator } from '../navigation/Navigator';
import { sessionScoped } from './sessionScoped';

const signedIn = {
  preferences: { token: 'token-7', user_status: 4 },
  replies: {
    profile: { userId: 7, imUid: 'quon-7', nickname: '浩然', vipLevel: 1 },
    user_setting: { hiddenOnline: true },
    '7_sns_setting': { StealthMode: true },
    '7_vip_info': { vipLevel: 1 },
  },
};

const login = { name: '/login_login_main', load: async () => ({ default: () => null }) } as const;
const root = { name: '/', load: login.load } as const;

let testCount = 0;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance', 'Date'] });
  // Throttled API calls can start once in 3 s, so each test starts much later than the one before.
  vi.advanceTimersByTime(++testCount * 60_000);
  navigator.pages.register([login, root]);
  await navigator.replaceAll('/');
});
afterEach(() => {
  vi.useRealTimers();
});

describe('CurrentUserController', () => {
  it('restores the profile and the membership after a restart', async () => {
    const { currentUser } = (await startTestApp(signedIn)).services;
    expect(currentUser).toMatchObject({
      loggedIn: true,
      userId: 7,
      membership: { vipLevel: 1 },
    });
  });

  it('knows the user id after a restart even if the profile has never loaded', async () => {
    const { services, tables } = await startTestApp();
    await services.currentUser.setUserId(7);
    await services.currentUser.setToken('token-7');
    const profile = JSON.parse((await tables.api_cache.read('profile'))!);
    const next = await startTestApp({ preferences: { token: 'token-7' }, replies: { profile } });
    expect(next.services.currentUser).toMatchObject({ userId: 7, hasSession: false });
  });

  it('counts a user as logged in only if they have an IM account', async () => {
    const { currentUser } = (await startTestApp({ ...signedIn, replies: { profile: { userId: 7 } } }))
      .services;
    expect(currentUser.loggedIn).toBe(false);
  });

  it('updates the VIP level when a membership is bought or ends, and keeps it after an offline restart', async () => {
    let membership = { vipLevel: 2, valid: true };
    const backEnd = (router: ConnectRouter) => router.service(Product, { getMemberInfo: () => membership });
    let app = await startTestApp({ ...signedIn, backEnd });
    const level = () => app.services.currentUser.profile.vipLevel;
    const levels = async () => {
      vi.advanceTimersByTime(3000);
      await app.services.currentUser.refreshMemberInfo();
      const now = level();
      const replies = [...(await app.tables.api_cache.readAll())].map(([key, text]) => [
        key,
        JSON.parse(text),
      ]);
      app = await startTestApp({ ...signedIn, replies: Object.fromEntries(replies), backEnd });
      return [now, level()];
    };
    expect(await levels()).toEqual([2, 2]);
    membership = { vipLevel: 2, valid: false };
    expect(await levels()).toEqual([0, 0]);
  });

  it('ignores a profile that arrives after the logout', async () => {
    let reply = (_reply: object) => {};
    const backEnd = (router: ConnectRouter) => {
      router.service(User, {
        getProfile: () =>
          new Promise<object>((resolve) => {
            reply = resolve;
          }),
      });
    };
    const { currentUser } = (await startTestApp({ ...signedIn, backEnd })).services;
    const refreshed = currentUser.refreshCurrentUserIfSet();
    await vi.advanceTimersByTimeAsync(100);
    await currentUser.logout({ isAccountDeleted: true });
    reply({ userId: 7, imUid: 'quon-7' });
    await refreshed;
    expect(currentUser).toMatchObject({ userId: 0, loggedIn: false });
  });
});

describe('logout', () => {
  const backEnd = (router: ConnectRouter) => {
    router.service(User, {
      logout: () => ({}),
      getBanInfoList: (_, { requestHeader }) => ({
        list: [
          { banType: UserBanType.BAN_IM, isBan: requestHeader.get('authorization') === 'Bearer token-7' },
        ],
      }),
    });
  };

  it('runs once if it is called twice, and opens the login page with the first message', async () => {
    const { services, calls } = await startTestApp({ ...signedIn, backEnd });
    const { currentUser } = services;
    await Promise.all([
      currentUser.logout({ message: '登录已过期' }),
      currentUser.logout({ message: 'again' }),
    ]);
    expect(calls.filter((what) => what === 'Logout')).toHaveLength(1);
    expect(overlay.isBlocking).toBe(true);
    expect(navigator.currentRouteName).toBe('/');
    // An open page sends a request, which fails.
    await Search.getCallingTop5();
    expect(overlay.toast).toBeUndefined();
    await vi.advanceTimersByTimeAsync(2000);
    expect(navigator.openLayers.map(({ name, props }) => [name, props])).toEqual([
      ['/login_login_main', { info: '登录已过期' }],
    ]);
  });

  it('removes all data of a deleted account from the phone', async () => {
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
    expect((await bans.checkImBan()).isBan).toBe(true);
    await currentUser.logout({ isAccountDeleted: true });

    expect(currentUser).toMatchObject({
      token: '',
      loggedIn: false,
      userId: 0,
      membership: { vipLevel: 0 },
    });
    expect(await tables.protected.keys()).toEqual([]);
    const remaining = await tables.preferences.keys();
    expect(remaining.sort()).toEqual(['teenage_mode', 'theme_code', 'user_avatar', 'user_nickname']);
    expect(await tables.api_cache.keys()).toEqual([]);
    expect(services.store.getString('user_nickname')).toBe('');
    expect((await bans.checkImBan()).isBan).toBe(false);
  });

  it('keeps drafts with their files, and after an expired session also the history until another account logs out', async () => {
    const { services, tables } = await startTestApp({ ...signedIn, backEnd });
    const { currentUser, device, store, cache } = services;
    const [needed, other] = await Promise.all(['a', 'b'].map((text) => device.files.add(new Blob([text]))));
    await store.setString('7_comment_draft_10', JSON.stringify({ text: '还没说完', image: needed!.path }));
    await cache.cacheReplyJson('7_profile_draft', { nickname: '浩' });
    await cache.cacheReplyJson('7_history_post', [{ post_id: 10 }]);
    await cache.cacheReplyJson('7_filter_items', { age_min: 30 });
    await currentUser.logout({ message: '登录已过期' });
    expect(await tables.preferences.keys()).toContain('7_comment_draft_10');
    expect((await tables.api_cache.keys()).sort()).toEqual([
      '7_filter_items',
      '7_history_post',
      '7_profile_draft',
    ]);
    const stored = await Promise.all([needed, other].map((file) => device.files.find(file!.path)));
    expect(stored.map(Boolean)).toEqual([true, false]);

    // The second user deletes their account.
    for (const [userId, isAccountDeleted] of [
      [8, false],
      [9, true],
    ] as const) {
      await currentUser.setToken(`token-${userId}`);
      await currentUser.setUserId(userId);
      await cache.clearExceptKept(userId);
      await currentUser.logout({ isAccountDeleted });
    }
    expect(await tables.preferences.keys()).toContain('7_comment_draft_10');
    expect(await device.files.find(needed!.path)).toBeDefined();
    expect(await tables.api_cache.keys()).toEqual(['7_profile_draft']);
  });

  it('removes the browsing history if the user has requested the logout', async () => {
    const { services, tables } = await startTestApp({ ...signedIn, backEnd });
    await services.cache.cacheReplyJson('7_history_user', [{ user_id: 3 }]);
    await services.cache.cacheReplyJson('7_filter_items', { age_min: 30 });
    await services.currentUser.logout();
    expect(await tables.api_cache.keys()).toEqual([]);
  });

  it('stores no replies that arrive after it, until the next login', async () => {
    const { services, tables } = await startTestApp({ ...signedIn, backEnd });
    const { cache, currentUser } = services;
    const arrive = () => cache.cacheReplyJson('map_marker_list', { userList: [{ nickname: '小满' }] });
    await currentUser.logout();
    await arrive();
    expect(await tables.api_cache.keys()).toEqual([]);
    await currentUser.setToken('token-8');
    await arrive();
    expect(await tables.api_cache.keys()).toContain('map_marker_list');
  });

  it('is completed at the next start if the app was closed while it ran', async () => {
    const { services, tables } = await startTestApp(signedIn);
    // The server doesn't reply.
    services.currentUser.onLogout(() => new Promise(() => {}));
    void services.currentUser.logout();
    await vi.advanceTimersByTimeAsync(100);
    const stored = [...(await tables.preferences.readAll())].map(([key, text]) => [key, JSON.parse(text)]);
    const preferences = {
      ...Object.fromEntries(stored),
      '7_choices': '[]',
      phone: '13800000001',
      token: 'token-7',
    };
    const next = await startTestApp({ ...signedIn, preferences });
    expect(next.services.currentUser).toMatchObject({ token: '', userId: 0 });
    expect(await next.tables.preferences.keys()).toEqual(['7_choices']);
    expect(await next.tables.api_cache.keys()).toEqual([]);
  });

  it('removes the account’s files at the next start if the app was closed before they were removed', async () => {
    const { services, tables } = await startTestApp(signedIn);
    services.device.removePrivateFiles = () => new Promise(() => {});
    void services.currentUser.logout({ message: '登录已过期' });
    await vi.advanceTimersByTimeAsync(100);
    const stored = [...(await tables.preferences.readAll())].map(([key, text]) => [key, JSON.parse(text)]);
    expect((await startTestApp({ preferences: Object.fromEntries(stored) })).calls).toContain(
      'files removed',
    );
  });

  it('is sent to the server after a restart if the phone was offline, even if another account is logged in by then', async () => {
    let isReachable = false;
    const ended: (string | null)[] = [];
    const backEnd = (router: ConnectRouter) =>
      router.service(User, {
        logout(_, { requestHeader }) {
          if (!isReachable) throw new ConnectError('no network', Code.Unavailable);
          ended.push(requestHeader.get('authorization'));
          // The session has expired meanwhile.
          throw new ConnectError('', Code.Unauthenticated);
        },
      });
    const { services, tables } = await startTestApp({ ...signedIn, backEnd });
    await services.currentUser.logout();
    expect(services.currentUser.token).toBe('');
    expect(await tables.preferences.keys()).not.toContain('ended_tokens');
    const ended_tokens = JSON.parse((await tables.protected.read('ended_tokens'))!);

    isReachable = true;
    const next = await startTestApp({ preferences: { ended_tokens, token: 'token-8' }, backEnd });
    await vi.waitFor(() => expect(next.services.store.getStringList('ended_tokens')).toEqual([]));
    expect([ended, next.services.currentUser.token]).toEqual([['Bearer token-7'], 'token-8']);
  });

  it('sends no request if the account was deleted', async () => {
    const { services, calls } = await startTestApp({ ...signedIn, backEnd });
    await services.currentUser.logout({ isAccountDeleted: true });
    expect(calls).not.toContain('Logout');
  });

  it('ends the session on the phone even if a logout callback fails', async () => {
    const { services, calls } = await startTestApp({ ...signedIn, backEnd });
    services.currentUser.onLogout(() => Promise.reject(new Error('database is closed')));
    await services.currentUser.logout();
    expect(services.store.getString('token')).toBe('');
    expect(calls).toContain('crash: database is closed');
  });
});

describe('sessionScoped', () => {
  it('creates one instance per login, and ends it while API calls still work', async () => {
    const { services } = await startTestApp(signedIn);
    const { currentUser } = services;
    const ended: string[] = [];
    const partOf = sessionScoped(() => ({ end: () => ended.push(currentUser.token) }));
    const part = partOf(services);
    expect(partOf(services)).toBe(part);
    await currentUser.logout({ isAccountDeleted: true });
    expect(ended).toEqual(['token-7']);
    await currentUser.setToken('token-8');
    expect(partOf(services)).not.toBe(part);
  });

  it('starts a new session if another user logs in without a logout before', async () => {
    const { currentUser } = (await startTestApp(signedIn)).services;
    const { session } = currentUser;
    await currentUser.setUserId(8);
    await currentUser.setToken('token-8');
    expect(currentUser).toMatchObject({ userId: 8, profile: { imUid: '' }, membership: { vipLevel: 0 } });
    expect(currentUser.session).not.toBe(session);
    expect(session.signal.aborted).toBe(true);
  });
});

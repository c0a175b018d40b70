/*
 * Tests which page the app opens at start, depending on the stored token and user status and on
 * the server's answers. Each test starts a simulated app on the splash page, runs routeAfterStart
 * and reads the name of the page on the screen. The first table also checks the requests that were
 * sent and that the session's token survives. The last tests use fake timers to see what happens
 * while the server is silent.
 */
import { create } from '@bufbuild/protobuf';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { LoginReplySchema, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { startTestLogin } from '@/test/testAccount';
import { routeAfterStart } from './routeAfterStart';

const { UnsetPassword, UnsetRequiredProfile, NormalUser, FrozenUser } = UserStatus;

const phone = '13900000001';

/** Opens the splash page. A user is logged in, unless the preferences contain an empty token. */
async function openSplashPage({ preferences, ...options }: Parameters<typeof startTestLogin>[0] = {}) {
  // Each test needs its own token, because calls of the same session are throttled.
  const token = crypto.randomUUID();
  // The given preferences come after the random token, so an empty token in them replaces it and
  // means that nobody is logged in.
  const app = await startTestLogin({ preferences: { token, ...preferences }, ...options });
  // Starting from a known page makes it visible whether the app has moved on or stayed.
  await navigator.replaceAll('/other_splash');
  return app;
}

interface StartCase {
  /**
   * What the phone has stored before the start. The status here picks the branch in
   * routeAfterStart, and may differ from the server's.
   */
  preferences: { token?: ''; user_status?: UserStatus; phone?: string; password?: string };
  /** The account's status on the server. Without it, the server rejects the stored password. */
  status?: UserStatus;
  /**
   * The requests expected at start, in order. Without it, the app must decide without asking the
   * server.
   */
  calls?: string[];
}

it.each<[page: string, situation: string, StartCase]>([
  ['/login_login_main', 'nobody is logged in', { preferences: { token: '', phone, password: 'p' } }],
  ['/', 'the account is complete', { preferences: { user_status: NormalUser }, calls: ['GetProfile'] }],
  [
    '/login_init_password',
    'the account has no password yet',
    { preferences: { user_status: UnsetPassword }, calls: ['GetProfile'] },
  ],
  [
    '/login_init_profile',
    'the account has no profile yet',
    {
      preferences: { user_status: UnsetRequiredProfile, phone, password: 'p' },
      status: UnsetRequiredProfile,
      calls: ['LoginByPwd'],
    },
  ],
  [
    '/login_login_main',
    'the account has no profile and no stored password',
    { preferences: { user_status: UnsetRequiredProfile, phone } },
  ],
  [
    '/login_login_main',
    'the account is banned',
    {
      preferences: { user_status: UnsetRequiredProfile, phone, password: 'p' },
      status: FrozenUser,
      calls: ['LoginByPwd'],
    },
  ],
  [
    '/login_login_main',
    'the server rejects the stored password',
    {
      preferences: { user_status: UnsetRequiredProfile, phone, password: 'p' },
      calls: ['LoginByPwd'],
    },
  ],
])('the app starts at %s if %s', async (page, _, { preferences, status, calls = [] }) => {
  const app = await openSplashPage({
    preferences,
    login: {
      // Answers the login with the stored password. The reply carries a different token on
      // purpose, so that the check at the end notices if the session takes it over.
      loginByPwd(request) {
        expect(request).toMatchObject({ phone, areaCode: '86', password: 'p' });
        if (status === undefined) throw new Error('refused');
        return create(LoginReplySchema, { userId: 9, status, token: 'new-token' });
      },
    },
  });
  // Remembered before routing, for comparison afterwards.
  const { token } = app.services.currentUser;
  await routeAfterStart(app.services);
  expect(app.page[0]).toBe(page);
  // Calls whose names start with "crash" are left out, as they don't belong to the routing.
  expect(app.calls.filter((call) => !call.startsWith('crash'))).toEqual(calls);
  // The login at start only fetches the account's status. The session must keep its token.
  expect(app.services.currentUser.token).toBe(token);
});

it.each([
  ['password', { status: UnsetRequiredProfile, page: '/login_init_profile' }],
  ['password and profile', { status: NormalUser, page: '/' }],
])(
  'the app asks for no %s at start if the user has set it on another device',
  async (_, { status, page }) => {
    // The phone still has the old status, while the server's profile has the new one. The page
    // must follow the server.
    const app = await openSplashPage({
      preferences: { user_status: UnsetPassword },
      user: { getProfile: () => ({ userId: 9, imUid: 'quon-9', status }) },
    });
    await routeAfterStart(app.services);
    expect(app.page[0]).toBe(page);
  },
);

describe('while the server doesn’t respond, the app', () => {
  /** Starts the app and waits for two seconds. Returns the name of the page on the screen. */
  async function start(replies?: Record<string, unknown>) {
    // Installed before the app starts, so that timers set during the start are already under the
    // test's control.
    vi.useFakeTimers();
    // Real timers return even if the test fails, or later tests would hang on frozen ones.
    onTestFinished(() => void vi.useRealTimers());
    const app = await openSplashPage({
      preferences: { user_status: NormalUser },
      replies,
      user: { getProfile: () => new Promise(() => {}) },
    });
    // Not awaited, because getProfile never answers and the routing may never finish.
    void routeAfterStart(app.services);
    // The async variant also lets pending promises continue between timers, which the routing
    // depends on.
    await vi.advanceTimersByTimeAsync(2000);
    return app.page[0];
  }

  it('opens with the user’s cached profile', async () => {
    // The cached reply is enough to open the main screen, though the server's answer is still
    // outstanding.
    expect(await start({ profile: { userId: 9, imUid: 'quon-9' } })).toBe('/');
  });

  it('stays on the splash page if no profile is cached', async () => {
    expect(await start()).toBe('/other_splash');
  });
});
